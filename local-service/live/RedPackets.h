#pragma once

#include "kit/base/core/TimeValue.h"
#include "local-service/live/Web.h"

namespace local::live {

/// The red-packet web service. Every conference starts with 100000 in its purse, and those who grab
/// a packet get equal shares of it.
class RedPackets {
public:
    WebAnswer answer(std::string_view operation, const WebRequest& request);

private:
    struct Packet {
        std::string confId;
        uint64_t left;
        uint64_t sharesLeft;
        uint64_t toUser; // 0: anybody
        CTimeValueWrapper end;
        WebRequest terms;
        std::map<uint64_t, WebRequest> grabs{}; // by user
    };

    uint64_t& purse(const WebRequest& request);
    WebAnswer create(const WebRequest& request);
    WebAnswer grab(const WebRequest& request);
    WebAnswer list(const WebRequest& request) const;
    WebAnswer grabLog(const WebRequest& request) const;

    std::map<std::string, uint64_t> purses_;
    std::map<std::string, Packet> packets_;
};

} // namespace local::live
