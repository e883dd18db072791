/*
 * Runs a scripted TCP server on a loopback port: one thread accepts connections, and one thread
 * for each of them reads a request, records it, takes the next prepared answer and sends it. The
 * answers are one queue for all connections, so they go out in the order in which requests become
 * complete. `lock_` guards that queue, the recorded requests and the lists of sockets and threads.
 * Descriptors stay open until the destructor, which stops the accepting thread first and then the
 * serving ones.
 */
#include "support/kit/HttpPeer.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>

using namespace std::chrono_literals;

namespace {

sockaddr_in loopback(uint16_t port) { return {AF_INET, htons(port), {htonl(INADDR_LOOPBACK)}, {}}; }

// send() may take only a part, so the rest is offered again. MSG_NOSIGNAL turns a peer that has
// gone into a false result; otherwise SIGPIPE would end the process.
bool sendAll(int socket, std::string_view bytes) {
    while (!bytes.empty()) {
        const auto count = send(socket, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        if (count <= 0) return false;
        bytes.remove_prefix(count);
    }
    return true;
}

} // namespace

HttpPeer::HttpPeer(std::vector<Answer> answers) : answers_(answers.begin(), answers.end()) {
    listener_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    // Port 0 lets the system choose; getsockname then writes the chosen number into this same
    // address.
    auto address = loopback(0);
    socklen_t length = sizeof address;
    auto* const generic = reinterpret_cast<sockaddr*>(&address);
    if (bind(listener_, generic, length) != 0 || ::listen(listener_, 16) != 0 ||
        getsockname(listener_, generic, &length) != 0)
        std::abort();
    port_ = ntohs(address.sin_port);
    listening_ = std::thread([this] { listen(); });
}

HttpPeer::~HttpPeer() {
    // A thread that waits for `reading_` in readRequest would never reach recv and see the
    // shutdown, and its join would hang.
    setReading(true);
    // Once the accepting thread is joined, nothing adds sockets or threads, so the loops below
    // need no lock. Holding it during the joins could block a serve that wants it.
    refuseConnections();
    for (const int socket : sockets_) shutdown(socket, SHUT_RDWR);
    for (auto& thread : serving_) thread.join();
    for (const int socket : sockets_) close(socket);
    close(listener_);
}

void HttpPeer::answer(Answer next) {
    const std::scoped_lock lock(lock_);
    answers_.push_back(std::move(next));
}

void HttpPeer::say(const std::string& bytes) {
    const std::scoped_lock lock(lock_);
    // Needs a connection that has been accepted already, since back() of an empty list is
    // undefined.
    sendAll(sockets_.back(), bytes);
}

void HttpPeer::refuseConnections() {
    // The thread can be joined only once, so a second call, such as the destructor's, ends here.
    if (!listening_.joinable()) return;
    shutdown(listener_, SHUT_RDWR);
    listening_.join();
    // The port has become free, and a server of another test would answer there.
    const auto address = loopback(port_);
    bind(listener_, reinterpret_cast<const sockaddr*>(&address), sizeof address);
}

std::string HttpPeer::url(const std::string& path) const {
    return "http://127.0.0.1:" + std::to_string(port_) + path;
}

std::vector<std::string> HttpPeer::requests() const {
    const std::scoped_lock lock(lock_);
    return requests_;
}

int HttpPeer::connections() const {
    const std::scoped_lock lock(lock_);
    return sockets_.size();
}

void HttpPeer::listen() {
    for (;;) {
        const int socket = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC);
        if (socket < 0) return;
        const std::scoped_lock lock(lock_);
        sockets_.push_back(socket);
        serving_.emplace_back([this, socket] { serve(socket); });
    }
}

void HttpPeer::serve(int socket) {
    for (;;) {
        auto request = readRequest(socket);
        if (request.empty()) return;
        // With no answer left this stays empty with Keep: nothing is sent, and the connection
        // waits for its next request.
        Answer next;
        {
            const std::scoped_lock lock(lock_);
            requests_.push_back(std::move(request));
            if (!answers_.empty()) {
                next = std::move(answers_.front());
                answers_.pop_front();
            }
        }
        if (!send(socket, next)) return;
    }
}

std::string HttpPeer::readRequest(int socket) {
    std::string request;
    for (;;) {
        const auto headEnd = request.find("\r\n\r\n");
        if (headEnd != std::string::npos) {
            // Without the header, find gives npos, which isn't below headEnd, so the body counts
            // as 0 bytes. With headEnd 60 and a length of 5, the request is whole at 60 + 4 + 5 =
            // 69 bytes.
            const auto length = request.find("Content-Length: ");
            const auto body =
                length < headEnd ? std::strtoul(&request[length + 16], nullptr, 10) : 0;
            if (request.size() >= headEnd + 4 + body) return request;
        }
        char bytes[4096];
        while (!reading_) std::this_thread::sleep_for(1ms);
        const auto count = recv(socket, bytes, sizeof bytes, 0);
        if (count <= 0) return {};
        request.append(bytes, count);
        if (request[0] < ' ') return request; // SOCKS messages are short and come whole
    }
}

bool HttpPeer::send(int socket, const Answer& answer) {
    const std::string_view bytes = answer.bytes;
    if (!sendAll(socket, bytes.substr(0, answer.cut))) return false;
    if (answer.cut < bytes.size()) {
        std::this_thread::sleep_for(20ms);
        if (!sendAll(socket, bytes.substr(answer.cut))) return false;
    }
    // Repeats the part behind the cut until the client goes away, so it needs a cut smaller than
    // the answer.
    if (answer.then == GoOnForEver)
        while (sendAll(socket, bytes.substr(answer.cut))) {
        }
    if (answer.then == Reset) {
        const linger now{1, 0};
        setsockopt(socket, SOL_SOCKET, SO_LINGER, &now, sizeof now);
        // Closing is the destructor's: a new connection could get the number.
        sockaddr unconnected{};
        unconnected.sa_family = AF_UNSPEC;
        // Connecting to AF_UNSPEC dissolves the connection at once, here with a reset, and leaves
        // the descriptor open.
        connect(socket, &unconnected, sizeof unconnected);
    }
    if (answer.then == Close) shutdown(socket, SHUT_RDWR);
    return answer.then == Keep;
}

// Each header passed in must bring its own line end, because the blank line follows directly.
std::string reply(const std::string& body, const std::string& headers, const std::string& status) {
    return "HTTP/1.1 " + status + "\r\nContent-Length: " + std::to_string(body.size()) + "\r\n" +
           headers + "\r\n" + body;
}

// The length in the head still promises the whole body: of 40 bytes with 3 missing, 37 are sent
// before the connection closes.
HttpPeer::Answer cutOff(const std::string& answer, size_t missing) {
    return {answer.substr(0, answer.size() - missing), HttpPeer::Close};
}
