#include "local-service/live/FileBlocks.h"

namespace local::live {

static constexpr uint32_t pieceLength = 16384;

auto FileBlocks::blocksOf(NodeId user, uint32_t file) {
    return std::pair(blocks_.lower_bound({scopeOf(user), file, 0}),
                     blocks_.upper_bound({scopeOf(user), file, UINT32_MAX}));
}

bool FileBlocks::handle(const Member& from, const CVmPduBase& pdu) {
    return pdu.Dispatch(
        [&](const CVmSvrSessSendCacheData& piece) { store(from, piece); },
        [&](const CVmSvrCacheDataQueryRqst& query) {
            confirm(from, {scopeOf(query.userId), query.fileHandle, query.blockId});
        },
        [&](const CVmSvrRequestCacheDataRqst& plain) { request(from, plain, false); },
        [&](const CVmSvrRequestCacheDataRqstEx& any) { request(from, any, true); },
        [&](const CVmSvrCancelRequestCacheDataRqst& cancel) {
            for (auto [block, end] = blocksOf(cancel.userId, cancel.fileHandle); block != end;
                 ++block)
                block->second.waiting.erase(&from);
        },
        [&](const CVmSvrCancelCacheDataRqst& cancel) {
            const auto [first, end] = blocksOf(cancel.userId, cancel.fileHandle);
            blocks_.erase(first, end);
        });
}

void FileBlocks::forget(const Member& member) {
    for (auto& [key, block] : blocks_) block.waiting.erase(&member);
}

const std::string* FileBlocks::find(ScopeId scope, uint32_t file, uint32_t block) const {
    const auto found = blocks_.find({scope, file, block});
    return found != blocks_.end() && found->second.whole ? &found->second.bytes : nullptr;
}

void FileBlocks::store(const Member& from, const CVmSvrSessSendCacheData& piece) {
    const Key key{scopeOf(piece.userId), piece.fileHandle, piece.blockId};
    Block& block = blocks_[key];
    if (piece.offset == 0) block.bytes.clear();
    if (piece.offset != block.bytes.size()) return;
    block.bytes += piece.data.FlattenPackage();
    block.whole = block.bytes.size() == piece.blockLength;
    if (!block.whole) return;
    confirm(from, key);
    for (const Member* member : std::exchange(block.waiting, {})) deliver(*member, key);
}

void FileBlocks::confirm(const Member& to, const Key& key) const {
    const auto [scope, file, block] = key;
    const int result = find(scope, file, block) ? RESULT_OK : RESULT_NOT_FOUND;
    to.send(CVmSvrSessSendCacheDataRspn{theServer, to.channel(scope), file, block, result});
}

void FileBlocks::request(const Member& from, const CVmSvrRequestCacheDataRqst& request,
                         bool mayFetch) {
    const Key key{scopeOf(request.userId), request.fileHandle, request.blockId};
    const auto [scope, file, block] = key;
    if (!blocks_[key].whole) return void(blocks_[key].waiting.insert(&from));
    const std::string address = mayFetch ? webAddress_() : "";
    if (address.empty()) return deliver(from, key);
    from.send(CVmSvrRequestCacheDataRspnEx{theServer, from.channel(scope), file, block,
                                           address + "&session=" + std::to_string(scope) +
                                               "&file=" + std::to_string(file) +
                                               "&block=" + std::to_string(block)});
}

void FileBlocks::deliver(const Member& to, const Key& key) const {
    const auto [scope, file, block] = key;
    const std::string_view bytes = blocks_.at(key).bytes;
    uint32_t position = 0;
    do {
        to.send(CVmSvrRequestCacheDataRspn{
            .srcId = theServer,
            .channel = to.channel(scope),
            .fileHandle = file,
            .blockId = block,
            .position = position,
            .blockLength = static_cast<uint32_t>(bytes.size()),
            .data = CDataPackage::Copy(bytes.substr(position, pieceLength))});
    } while ((position += pieceLength) < bytes.size());
}

} // namespace local::live
