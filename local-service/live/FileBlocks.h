#pragma once

#include <map>
#include <set>

#include "local-service/live/Member.h"

namespace local::live {

/// The blocks of the files that are shared in one conference. Who asks for a block that hasn't been
/// handed in yet gets it when it has.
class FileBlocks {
public:
    /// With an address, requests that allow it are told to fetch the block there.
    explicit FileBlocks(std::function<std::string()> webAddress)
        : webAddress_(std::move(webAddress)) {}

    bool handle(const Member& from, const CVmPduBase& pdu); // false: not about blocks
    void forget(const Member& member);
    const std::string* find(ScopeId scope, uint32_t file, uint32_t block) const; // a whole one

private:
    using Key = std::tuple<ScopeId, uint32_t, uint32_t>; // session, file, block
    struct Block {
        std::string bytes;
        bool whole = false;
        std::set<const Member*> waiting;
    };

    void store(const Member& from, const CVmSvrSessSendCacheData& piece);
    void confirm(const Member& to, const Key& key) const;
    void request(const Member& from, const CVmSvrRequestCacheDataRqst& request, bool mayFetch);
    void deliver(const Member& to, const Key& key) const;
    auto blocksOf(NodeId user, uint32_t file);

    const std::function<std::string()> webAddress_;
    std::map<Key, Block> blocks_;
};

} // namespace local::live
