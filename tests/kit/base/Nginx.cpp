/*
 * Runs nginx as a child process out of a temporary folder that holds its configuration and the
 * files it serves, and ends it with the object. The constructor picks two ports, writes the
 * configuration, starts the server and waits until the plain port takes connections. The
 * certificate is made once and shared by the objects of the process. OpenSSL learns of it through
 * an environment variable, so the first object has to exist before the default trust is loaded.
 */
#include "kit/base/Nginx.h"

#include <arpa/inet.h>
#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <thread>

namespace fs = std::filesystem;

namespace {

constexpr const char* program = "/usr/sbin/nginx";

sockaddr_in loopback(uint16_t port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

// Binding to port 0 lets the kernel choose, and getsockname() tells what it chose. The socket is
// closed again so that nginx can bind the port.
uint16_t freePort() {
    const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
    auto address = loopback(0);
    socklen_t length = sizeof address;
    bind(socket, reinterpret_cast<sockaddr*>(&address), length);
    getsockname(socket, reinterpret_cast<sockaddr*>(&address), &length);
    close(socket);
    return ntohs(address.sin_port);
}

// A connection that is accepted is enough; no request is sent.
bool answers(uint16_t port) {
    const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
    const auto address = loopback(port);
    const int result = connect(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address);
    close(socket);
    return result == 0;
}

void writeCertificate(const fs::path& file) {
    EVP_PKEY* key = EVP_EC_gen("P-256");
    X509* certificate = X509_new();
    // Versions count from zero, so 2 means X.509 v3, the one that may have extensions.
    X509_set_version(certificate, 2);
    ASN1_INTEGER_set(X509_get_serialNumber(certificate), 1);
    X509_gmtime_adj(X509_getm_notBefore(certificate), -3600);
    X509_gmtime_adj(X509_getm_notAfter(certificate), 3600);
    X509_set_pubkey(certificate, key);
    X509_NAME* name = X509_get_subject_name(certificate);
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC,
                               reinterpret_cast<const unsigned char*>("test"), -1, -1, 0);
    // Issuer and subject are the same: the certificate signs itself and so can serve as its own
    // root of trust.
    X509_set_issuer_name(certificate, name);
    X509_EXTENSION* host =
        X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, "IP:127.0.0.1");
    X509_add_ext(certificate, host, -1);
    // The signature covers the fields and the extension, so it has to come after them.
    X509_sign(certificate, key, EVP_sha256());

    FILE* out = std::fopen(file.c_str(), "w");
    // Key and certificate share one file, which the configuration names for both.
    PEM_write_PrivateKey(out, key, nullptr, nullptr, 0, nullptr, nullptr);
    PEM_write_X509(out, certificate);
    std::fclose(out);
    X509_EXTENSION_free(host);
    X509_free(certificate);
    EVP_PKEY_free(key);
}

// One for the process: what it trusts is read once.
const fs::path& certificate() {
    // Made by the first call; the folder goes when the process exits normally.
    static const struct Certificate {
        Certificate() {
            char name[] = "/tmp/nginx-certificate-XXXXXX";
            path = fs::path(mkdtemp(name)) / "server.pem";
            writeCertificate(path);
            setenv("SSL_CERT_FILE", path.c_str(), 1);
        }
        ~Certificate() { fs::remove_all(path.parent_path()); }
        fs::path path;
    } made;
    return made.path;
}

} // namespace

bool Nginx::isInstalled() { return access(program, X_OK) == 0; }

Nginx::Nginx() : port_(freePort()), securePort_(freePort()) {
    char name[] = "/tmp/nginx-XXXXXX";
    folder = mkdtemp(name);
    const auto secure = std::to_string(securePort_) + " ssl;\n";
    // The stream is a temporary, so the file is written and closed before the server starts.
    // Without daemon and master process the started process is the server itself, and process_ is
    // the one to signal. Relative names such as t1 lie in the folder given with -p.
    std::ofstream(folder / "nginx.conf")
        << "daemon off; master_process off; pid pid; error_log stderr error; events {}\n"
           "http {\n"
           "    access_log off; sendfile on; keepalive_requests 100000;\n"
           "    client_body_temp_path t1; proxy_temp_path t2; fastcgi_temp_path t3;\n"
           "    uwsgi_temp_path t4; scgi_temp_path t5;\n"
        << "    ssl_certificate " << certificate().string() << ";\n"
        << "    ssl_certificate_key " << certificate().string() << ";\n"
        << "    server {\n"
        << "        listen 127.0.0.1:" << port_ << ";\n"
        << "        listen 127.0.0.1:" << secure << "        listen 127.0.0.2:" << secure
        << "        root " << folder.string() << ";\n"
        << "        location /moved/ { rewrite ^/moved(/.*)$ $1 redirect; }\n"
           "        location /list/ { autoindex on; }\n"
           "    }\n"
           "}\n";

    // It ends with the process, however that ends.
    std::string arguments[] = {"setpriv", "--pdeathsig", "TERM", program,
                               "-p",      folder,        "-c",   "nginx.conf"};
    // One longer than the arguments, as the list has to end with a null pointer.
    char* pointers[std::size(arguments) + 1] = {};
    for (size_t i = 0; i < std::size(arguments); ++i) pointers[i] = arguments[i].data();
    if (posix_spawnp(&process_, pointers[0], nullptr, nullptr, pointers, environ) != 0)
        process_ = -1;
    // Gives the server up to 500 times 10 ms, about five seconds, to come up.
    for (int i = 0; i < 500 && !answers(port_); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
}

Nginx::~Nginx() {
    // With -1, kill() would signal every process it may reach.
    if (process_ > 0) {
        kill(process_, SIGTERM);
        // Waits for the end, so that the folder isn't removed under a running server.
        waitpid(process_, nullptr, 0);
    }
    fs::remove_all(folder);
}

std::string Nginx::url(const std::string& path) const {
    return "http://127.0.0.1:" + std::to_string(port_) + path;
}

std::string Nginx::secureUrl(const std::string& path, const std::string& host) const {
    return "https://" + host + ":" + std::to_string(securePort_) + path;
}
