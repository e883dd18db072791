#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

/// A server that answers one request after the other with the bytes that the test prepared.
class HttpPeer {
public:
    enum Then { Keep, Close, Reset, GoOnForEver };

    struct Answer {
        std::string bytes;
        Then then = Keep;
        size_t cut = std::string::npos; // what follows these bytes is sent a little later
    };

    explicit HttpPeer(std::vector<Answer> answers = {});
    ~HttpPeer();

    void answer(Answer next);
    /// Sends on the newest connection, asked or not.
    void say(const std::string& bytes);
    /// While it doesn't read, what is sent to it waits.
    void setReading(bool reading) { reading_ = reading; }
    /// Takes no connection any more. Those that there are go on.
    void refuseConnections();

    uint16_t port() const { return port_; }
    std::string url(const std::string& path = "/") const;

    std::vector<std::string> requests() const; // whole, in their order
    int connections() const;

private:
    void listen();
    void serve(int socket);
    std::string readRequest(int socket);
    bool send(int socket, const Answer& answer);

    std::atomic<bool> reading_{true};
    int listener_ = -1;
    uint16_t port_ = 0;
    std::thread listening_;

    mutable std::mutex lock_;
    std::deque<Answer> answers_;
    std::vector<std::string> requests_;
    std::vector<int> sockets_;
    std::vector<std::thread> serving_;
};

/// A reply with its length.
std::string reply(const std::string& body, const std::string& headers = "",
                  const std::string& status = "200 OK");
/// The same answer, of which the last bytes never come.
HttpPeer::Answer cutOff(const std::string& answer, size_t missing);
