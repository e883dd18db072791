#pragma once

#include <poll.h>

#include <atomic>
#include <random>
#include <thread>

#include "kit/base/TPPeer.h"

/// Stands between two clients of TP over UDP: lets each in, and hands on what they send to each
/// other over a path that drops, repeats and reorders datagrams.
class LossyRelay {
public:
    struct Percent {
        int dropped = 0;
        int repeated = 0;
        int delayed = 0; // until others have passed
    };

    explicit LossyRelay(Percent percent) : percent_(percent), thread_([this] { run(); }) {}
    ~LossyRelay() {
        stopped_ = true;
        thread_.join();
    }

    CNetAddress address(int end) const { return ends_[end].address(); }

private:
    void run() {
        while (!stopped_) {
            pollfd sockets[] = {{ends_[0].handle(), POLLIN, 0}, {ends_[1].handle(), POLLIN, 0}};
            poll(sockets, 2, 10);
            for (int end : {0, 1})
                if (sockets[end].revents) pass(ends_[end].receive(), ends_[end], ends_[1 - end]);
        }
    }

    void pass(const std::string& datagram, UdpPeer& from, UdpPeer& to) {
        if (datagram.starts_with('\0')) return from.send("01 00000000"_hex);
        if (chance(percent_.dropped)) return;
        if (chance(percent_.delayed)) {
            delayed_.emplace_back(&to, datagram);
            return;
        }
        to.send(datagram);
        if (chance(percent_.repeated)) to.send(datagram);
        if (delayed_.size() < 3) return;
        for (auto& [receiver, late] : std::exchange(delayed_, {})) receiver->send(late);
    }

    bool chance(int percent) { return static_cast<int>(random_() % 100) < percent; }

    const Percent percent_;
    UdpPeer ends_[2];
    std::vector<std::pair<UdpPeer*, std::string>> delayed_;
    std::mt19937 random_;
    std::atomic<bool> stopped_{false};
    std::thread thread_;
};
