/*
 * Runs a real nginx as a child process in a temporary folder and ends it with the object. Two
 * ports are reserved first, then a configuration that names them is written, and the constructor
 * returns once the server has written its pid file. All instances in the process share one
 * self-signed certificate, made when the first of them needs it.
 */
#include "support/kit/Nginx.h"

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
#include <stdexcept>
#include <thread>

namespace fs = std::filesystem;

namespace {

// Key and certificate go into one file, which serves nginx for both settings and OpenSSL in this
// process as the list of what it trusts. That works because the certificate is its own issuer.
void writeCertificate(const fs::path& file) {
    EVP_PKEY* key = EVP_EC_gen("P-256");
    X509* certificate = X509_new();
    // Versions count from zero, so 2 means X.509 v3, which the extension below requires.
    X509_set_version(certificate, 2);
    ASN1_INTEGER_set(X509_get_serialNumber(certificate), 1);
    // The offsets are seconds: valid from an hour ago until an hour from now.
    X509_gmtime_adj(X509_getm_notBefore(certificate), -3600);
    X509_gmtime_adj(X509_getm_notAfter(certificate), 3600);
    X509_set_pubkey(certificate, key);
    X509_NAME* name = X509_get_subject_name(certificate);
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC,
                               reinterpret_cast<const unsigned char*>("test"), -1, -1, 0);
    X509_set_issuer_name(certificate, name);
    X509_EXTENSION* host =
        X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, "IP:127.0.0.1");
    X509_add_ext(certificate, host, -1);
    // The signature covers all fields, so whatever is set on the certificate has to be set before
    // this.
    X509_sign(certificate, key, EVP_sha256());

    FILE* out = std::fopen(file.c_str(), "w");
    PEM_write_PrivateKey(out, key, nullptr, nullptr, 0, nullptr, nullptr);
    PEM_write_X509(out, certificate);
    std::fclose(out);
    X509_EXTENSION_free(host);
    X509_free(certificate);
    EVP_PKEY_free(key);
}

// One for the process: what it trusts is read once.
const fs::path& certificate() {
    static const struct Certificate {
        Certificate() {
            // mkdtemp writes the final name over the X's, so this must be an array that can be
            // changed.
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

Nginx::Port::Port() : socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
    // On every address, since nginx will listen on two. This socket itself never listens.
    sockaddr_in address{AF_INET, 0, {htonl(INADDR_ANY)}, {}};
    socklen_t length = sizeof address;
    bind(socket, reinterpret_cast<sockaddr*>(&address), length);
    getsockname(socket, reinterpret_cast<sockaddr*>(&address), &length);
    number = ntohs(address.sin_port);
    const int shared = 1;
    // Set after the bind, so that the number was picked as one nobody shares. Linux then lets
    // nginx, which sets the same option on its sockets, bind the port beside this one, as long as
    // this one doesn't listen.
    setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &shared, sizeof shared);
}

Nginx::Port::~Port() { close(socket); }

Nginx::Nginx() {
    char name[] = "/tmp/nginx-XXXXXX";
    folder = mkdtemp(name);
    const auto secure = std::to_string(secure_.number) + " ssl;\n";
    // Relative names such as pid and t1 lie in the folder, which nginx gets as its prefix with -p.
    // Without daemon and master there is a single process, so one signal ends the whole server.
    std::ofstream(folder / "nginx.conf")
        << "daemon off; master_process off; pid pid; error_log stderr error; events {}\n"
           "http {\n"
           "    access_log off; log_not_found off; sendfile on; keepalive_requests 100000;\n"
           "    client_body_temp_path t1; proxy_temp_path t2; fastcgi_temp_path t3;\n"
           "    uwsgi_temp_path t4; scgi_temp_path t5;\n"
        << "    ssl_certificate " << certificate().string() << ";\n"
        << "    ssl_certificate_key " << certificate().string() << ";\n"
        << "    server {\n"
        << "        listen 127.0.0.1:" << plain_.number << ";\n"
        << "        listen 127.0.0.1:" << secure << "        listen 127.0.0.2:" << secure
        << "        root " << folder.string() << ";\n"
        << "        location /moved/ { rewrite ^/moved(/.*)$ $1 redirect; }\n"
           "        location /list/ { autoindex on; }\n"
           "        location /count { return 200 $connection_requests; }\n"
           "    }\n"
           "}\n";

    // It ends with the process, however that ends.
    std::string arguments[] = {"setpriv", "--pdeathsig", "KILL", "/usr/sbin/nginx", "-p", folder,
                               "-e",      "stderr",      "-c",   "nginx.conf"};
    // The extra element stays null and ends the list, as posix_spawnp requires. The pointers lead
    // into `arguments`, which must outlive the call.
    char* pointers[std::size(arguments) + 1] = {};
    for (size_t i = 0; i < std::size(arguments); ++i) pointers[i] = arguments[i].data();
    // setpriv replaces itself with nginx, so this process number is later the server's own.
    if (posix_spawnp(&process_, pointers[0], nullptr, nullptr, pointers, environ) != 0)
        throw std::runtime_error("setpriv doesn't start");
    // It writes that file when it listens on all its ports.
    while (!fs::exists(folder / "pid")) {
        // The result is 0 while the child runs. Anything else means that it has ended, and the
        // file would never appear.
        if (waitpid(process_, nullptr, WNOHANG) != 0)
            throw std::runtime_error("nginx doesn't start");
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
}

Nginx::~Nginx() {
    kill(process_, SIGKILL);
    // Reaps the child, and makes sure that it no longer uses the folder when that is removed.
    waitpid(process_, nullptr, 0);
    fs::remove_all(folder);
}

std::string Nginx::url(const std::string& path) const {
    return "http://127.0.0.1:" + std::to_string(plain_.number) + path;
}

std::string Nginx::secureUrl(const std::string& path, const std::string& host) const {
    return "https://" + host + ":" + std::to_string(secure_.number) + path;
}
