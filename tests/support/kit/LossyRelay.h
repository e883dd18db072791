#pragma once

#include <random>

#include "support/kit/TPPeer.h"

/// Stands between two clients of TP over UDP: lets each in, and hands on what they send to each
/// other over a path that drops, repeats, delays and so reorders datagrams.
class LossyRelay {
public:
    struct Percent {
        int dropped = 0;
        int repeated = 0;
        int delayed = 0; // until the next turn
    };

    explicit LossyRelay(Percent percent) : percent_(percent) {}

    CNetAddress address(int end) const { return ends_[end].address(); }

    /// Hands on what has come since the last turn, and then what was delayed in that one.
    void turn() {
        const auto late = std::exchange(delayed_, {});
        for (int end : {0, 1})
            while (ends_[end].hasMore()) pass(ends_[end].receive(), ends_[end], ends_[1 - end]);
        for (const auto& [receiver, datagram] : late) receiver->send(datagram);
    }

private:
    void pass(const std::string& datagram, UdpPeer& from, UdpPeer& to) {
        if (datagram.starts_with('\0')) return from.send("01 00000000"_hex);
        if (chance(percent_.dropped)) return;
        if (chance(percent_.delayed)) {
            delayed_.emplace_back(&to, datagram);
            return;
        }
        to.send(datagram);
        if (chance(percent_.repeated)) to.send(datagram);
    }

    bool chance(int percent) { return static_cast<int>(random_() % 100) < percent; }

    const Percent percent_;
    UdpPeer ends_[2];
    std::vector<std::pair<UdpPeer*, std::string>> delayed_;
    std::mt19937 random_;
};
