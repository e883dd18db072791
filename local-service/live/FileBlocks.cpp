/*
 * Gathers file blocks that arrive in pieces and hands them out in pieces to those who asked.
 * store() appends to a block and, once it is whole, confirms it and serves the members with open
 * requests. request() either answers with a web address or queues the wish, and serve() works off
 * that queue while the connection has room. requests_ is keyed by the member's address and
 * followed in store(), so forget() has to be called before a Member goes away.
 */
#include "local-service/live/FileBlocks.h"

namespace local::live {

static constexpr uint32_t pieceLength = 16384;

static bool isOf(const FileBlocks::Key& key, const auto& cancel) {
    return std::get<0>(key) == scopeOf(cancel.userId) && std::get<1>(key) == cancel.fileHandle;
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
            // Only the sender's own requests are dropped. Other members go on waiting for the same
            // block.
            requests_[&from].remove_if([&](const Request& one) { return isOf(one.key, cancel); });
        },
        [&](const CVmSvrCancelCacheDataRqst& cancel) {
            std::erase_if(blocks_, [&](const auto& entry) {
                return isOf(entry.first, cancel) && entry.second.owner == from.user.userId;
            });
        });
}

const std::string* FileBlocks::find(const Key& key) const {
    const auto found = blocks_.find(key);
    // A block still being gathered counts as missing, so requests for it stay queued and a query
    // about it is answered with RESULT_NOT_FOUND.
    return found != blocks_.end() && found->second.whole ? &found->second.bytes : nullptr;
}

void FileBlocks::store(const Member& from, const CVmSvrSessSendCacheData& piece) {
    const Key key{scopeOf(piece.userId), piece.fileHandle, piece.blockId};
    // Whoever sends the first piece becomes the owner. For a known block try_emplace changes
    // nothing, and the next line turns others away.
    Block& block = blocks_.try_emplace(key, Block{from.user.userId}).first->second;
    if (block.owner != from.user.userId) return;
    if (piece.offset == 0) block.bytes.clear();
    // Pieces have to follow each other without a gap. After 16384 bytes only offset 16384 is
    // taken, while offset 0 starts the block afresh.
    if (piece.offset != block.bytes.size()) return;
    block.bytes += piece.data.FlattenPackage();
    block.whole = block.bytes.size() == piece.blockLength;
    if (!block.whole) return;
    confirm(from, key);
    for (const auto& [member, requests] : requests_) serve(*member);
}

void FileBlocks::confirm(const Member& to, const Key& key) const {
    const auto [scope, file, block] = key;
    const int result = find(key) ? RESULT_OK : RESULT_NOT_FOUND;
    to.send(CVmSvrSessSendCacheDataRspn{theServer, to.channel(scope), file, block, result});
}

void FileBlocks::request(const Member& from, const CVmSvrRequestCacheDataRqst& request,
                         bool mayFetch) {
    const Key key{scopeOf(request.userId), request.fileHandle, request.blockId};
    const auto [scope, file, block] = key;
    // The parameters are appended with "&", so the address must already have a query part. A block
    // that isn't whole is queued even if it might be fetched.
    const std::string address = mayFetch && find(key) ? webAddress_() : "";
    if (!address.empty())
        return from.send(CVmSvrRequestCacheDataRspnEx{
            theServer, from.channel(scope), file, block,
            address + "&session=" + std::to_string(scope) + "&file=" + std::to_string(file) +
                "&block=" + std::to_string(block)});

    auto& requests = requests_[&from];
    // A repeated request is moved, not made anew, so its position stays and delivery goes on where
    // it stopped.
    const auto known = std::ranges::find(requests, key, &Request::key);
    if (known == requests.end()) {
        // Smaller numbers go first: priority 2 is put into 1, 2, 3 just before the 3.
        const auto less =
            std::ranges::upper_bound(requests, request.priority, {}, &Request::priority);
        requests.insert(less, {key, request.priority});
    } else {
        // A page is asked for again when it is shown and still isn't there.
        requests.splice(requests.begin(), requests, known);
    }
    serve(from);
}

void FileBlocks::serve(const Member& member) {
    auto& requests = requests_[&member];
    // Searched again for each piece. A request whose block isn't there yet is passed over and
    // doesn't hold up those behind it.
    const auto next = [&] {
        return std::ranges::find_if(requests, [&](const Request& one) { return find(one.key); });
    };
    for (auto request = next(); request != requests.end() && member.command->hasRoom();
         request = next())
        if (deliver(member, *request)) requests.erase(request);
}

bool FileBlocks::deliver(const Member& to, Request& request) const {
    const auto [scope, file, block] = request.key;
    // Needs no test for null, because serve() picks only requests whose block is found.
    const std::string_view bytes = *find(request.key);
    // With position 32768 and a new block of 20000 bytes, an empty piece at 20000 is sent and the
    // request ends. Without the limit, substr would throw.
    const size_t position = std::min<size_t>(request.position, bytes.size()); // it may be a new one
    to.send(CVmSvrRequestCacheDataRspn{
        .srcId = theServer,
        .channel = to.channel(scope),
        .fileHandle = file,
        .blockId = block,
        .position = static_cast<uint32_t>(position),
        .blockLength = static_cast<uint32_t>(bytes.size()),
        .data = CDataPackage::Copy(bytes.substr(position, pieceLength))});
    // A block of 40000 bytes goes out at 0, 16384 and 32768. The third piece has 7232 bytes, and
    // the position then reaches 49152, which ends the request.
    return (request.position += pieceLength) >= bytes.size();
}

} // namespace local::live
