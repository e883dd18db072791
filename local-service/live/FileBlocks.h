#pragma once

#include <list>
#include <map>

#include "local-service/live/Member.h"

namespace local::live {

/// The blocks of the files that are shared in one conference. Who asks for a block gets it once it
/// has been handed in, and no faster than his connection takes it.
class FileBlocks {
public:
    using Key = std::tuple<ScopeId, uint32_t, uint32_t>; // session, file, block

    /// With an address, requests that allow it are told to fetch the block there.
    explicit FileBlocks(std::function<std::string()> webAddress)
        : webAddress_(std::move(webAddress)) {}

    bool handle(const Member& from, const CVmPduBase& pdu); // false: not about blocks
    void serve(const Member& member);                       // when his connection has room
    void forget(const Member& member) { requests_.erase(&member); }
    const std::string* find(const Key& key) const; // a whole one

private:
    struct Block {
        UserId owner; // who alone may hand it in anew, or withdraw it
        std::string bytes{};
        bool whole = false;
    };
    struct Request {
        Key key;
        uint8_t priority = 0;
        uint32_t position = 0; // of the next piece
    };

    void store(const Member& from, const CVmSvrSessSendCacheData& piece);
    void confirm(const Member& to, const Key& key) const;
    void request(const Member& from, const CVmSvrRequestCacheDataRqst& request, bool mayFetch);
    bool deliver(const Member& to, Request& request) const; // the next piece; true for the last

    const std::function<std::string()> webAddress_;
    std::map<Key, Block> blocks_;
    std::map<const Member*, std::list<Request>> requests_; // the most urgent first
};

} // namespace local::live
