/*
 * Moves file blocks to and from the conference server and keeps them in blocks_, whole or still
 * growing. A block to upload goes through sendQueue_ into upload_, which holds one at a time; the
 * timer sends its pieces, and the confirmation makes room for the next. A wanted block first gets
 * an empty entry in blocks_, then a request at once or from the timer, and is filled by pieces
 * that arrive in order. A URL may bring the block instead, and its body is then handed to the
 * conference as an answer. files_ supplies the owner named in each message, so a file is entered
 * there before anything is sent for it.
 */
#include "kit/conference/cache/CArmCacheMgr.h"

#include <algorithm>

#include "kit/conference/conf/CArmConf.h"

namespace {

constexpr uint32_t pieceSize = 0x4000;
// With 24,575 bytes left, all go in one piece; with 24,576, 16,384 go and 8,192 remain. So a block
// that needs several pieces doesn't end in one of less than 8,192 bytes.
constexpr uint32_t largestLastPiece = 0x6000 - 1;
// At a tick each 200 ms this holds a large upload to about 240 KiB a second, and leaves room
// between ticks for other traffic.
constexpr int piecesAtOnce = 3;
constexpr SendFlags fileData{6};
// Checked before a buffer is made for a block, since the length comes from the message.
constexpr uint32_t largestBlock = 64 << 20;

constexpr auto pauseAfterRefusal = 30s;
constexpr auto queryAfter = 20s;
// Counted from the last piece that was accepted. SendCache does the check, so the block is sent
// again when something calls that, not by the timer alone.
constexpr auto resendAfter = 300s;

} // namespace

CArmCacheMgr::CArmCacheMgr(CArmConf& conf) : conf_(conf) {
    logInfo("CArmCacheMgr::CArmCacheMgr this=", this);
    timer_.Schedule(this, 200ms);
}

CArmCacheMgr::~CArmCacheMgr() { logInfo("CArmCacheMgr::~CArmCacheMgr this=", this); }

// The callbacks of the downloads point back to this object, so they go together with the timer.
// Blocks and queues stay.
void CArmCacheMgr::Close() {
    timer_.Cancel();
    downloads_.clear();
}

// The upload comes first, then at most one of the waiting requests, so that many wanted blocks are
// spread over the ticks.
void CArmCacheMgr::OnTimer(CTimerWrapper*) {
    SendWaitData();
    if (!conf_.IsJoined()) return;
    if (const auto request = requests_.Pick()) SendRequest(request->block, request->priority);
}

// A whole block that is already held stays as it is, but is queued again; a partly received one is
// replaced. The block and its file have to be entered before SendCache, which skips blocks that
// aren't whole and whose pieces name the file's owner. A file that is known keeps its owner and
// its sender flag.
int CArmCacheMgr::SendCacheData(Owner owner, FileBlockId block, CDataPackage data) {
    logInfo("CCacheMgr::SendCacheData, dwUserID=", owner.node, ",dwFileHandle=", block.fileHandle,
            ", dwblockHandle=", block.blockId, " this=", this);
    if (Block& held = blocks_[block]; !held.whole)
        held = {data.DuplicatePackage(), data.GetPackageLength(), true};
    sendQueue_.push_back(block);
    files_.try_emplace(block.fileHandle, File{owner, true});
    std::ignore = SendCache();
    return RESULT_OK;
}

/// Starts on the next block, unless one still waits for its confirmation.
int CArmCacheMgr::SendCache() {
    if (upload_) {
        // Without an accepted piece there is no lastPieceAt, and the upload keeps its place
        // however long it waits. Otherwise, at 301 seconds after the last piece, the block goes
        // back to the front and starts again from its first byte.
        if (!upload_->lastPieceAt || steadyNow() - *upload_->lastPieceAt <= resendAfter)
            return RESULT_NOT_INITIALIZED;
        logWarn("CCacheMgr::SendCache, too long, send the block again this=", this);
        Interrupt();
    }
    // A block that was cancelled in the meantime holds up nothing.
    while (!sendQueue_.empty() && !GetCacheData(sendQueue_.front())) sendQueue_.pop_front();
    if (sendQueue_.empty()) return RESULT_OK;

    const FileBlockId block = sendQueue_.front();
    // From here on the block is in upload_ alone, and Interrupt has to put it back if it isn't
    // finished.
    sendQueue_.pop_front();
    const Block& held = blocks_[block];
    upload_ = {
        .block = block, .rest = held.data.DuplicatePackage(), .totalLength = held.totalLength};
    logInfo("CCacheMgr::SendCache, send to server, FILEID=", block.fileHandle,
            ", BOLOCK ID=", block.blockId, ", block len=", held.totalLength, " this=", this);
    // The first pieces leave now instead of at the next tick.
    SendWaitData();
    return RESULT_OK;
}

void CArmCacheMgr::SendWaitData() {
    if (!upload_ || !conf_.IsJoined()) return;
    if (upload_->allSent) return QueryConfirmation();

    // Files give way when the connection has been too slow for the class.
    const auto refusal = conf_.GetSendFailureTime();
    // While first_ is set there is no pause, whichever block is being uploaded.
    if (!first_ && refusal && steadyNow() - *refusal < pauseAfterRefusal) return;
    for (int piece = 0; piece < piecesAtOnce; ++piece)
        if (!SendNextPiece() || upload_->allSent) return;
}

// False when the piece was refused. The conference's sink hears of that, and may end the upload.
bool CArmCacheMgr::SendNextPiece() {
    const uint32_t left = upload_->totalLength - upload_->position;
    // A block of 40,000 bytes goes as 16,384 and then 23,616. An empty block still takes one
    // piece, of no bytes, which marks it as sent.
    const uint32_t size = left > largestLastPiece ? pieceSize : left;
    CVmSvrSessSendCacheData piece{.userId = OwnerOf(upload_->block.fileHandle),
                                  .fileHandle = upload_->block.fileHandle,
                                  .blockId = upload_->block.blockId,
                                  .offset = upload_->position,
                                  .blockLength = upload_->totalLength,
                                  .data = upload_->rest.DuplicatePackage()};
    CDataPackage rest = piece.data.Disjoint(size);
    if (conf_.Send(piece, fileData) != RESULT_OK) return false;

    // The upload moves on only after the piece was accepted, so a refused one is tried again from
    // the same position.
    upload_->rest = std::move(rest);
    upload_->position += size;
    upload_->allSent = size == left;
    // Both times start together, but a query later moves only waitingSince. Asking therefore
    // doesn't put off the resending.
    upload_->lastPieceAt = upload_->waitingSince = steadyNow();
    return true;
}

void CArmCacheMgr::QueryConfirmation() {
    if (steadyNow() - upload_->waitingSince <= queryAfter) return;
    // Set whatever comes of the query, so that a failing connection is asked again after another
    // 20 seconds and not at each tick.
    upload_->waitingSince = steadyNow();
    const FileBlockId block = upload_->block;
    const int result = conf_.Send(CVmSvrCacheDataQueryRqst{.userId = OwnerOf(block.fileHandle),
                                                           .fileHandle = block.fileHandle,
                                                           .blockId = block.blockId});
    logInfo("CCacheMgr::SendWaitData, still not get confirm, send a query, filehandle=",
            block.fileHandle, ", block=", block.blockId, ", rv=", result, " this=", this);
}

// A confirmation for another block than the current one is turned down and leaves the upload
// running. When there is no upload, it just starts the next block.
int CArmCacheMgr::HandleCacheDataSendConfirm(FileBlockId block) {
    logInfo("CCacheMgr::HandleCacheDataSendConfirm, dwFileHandle=", block.fileHandle,
            ", dwBlockID=", block.blockId, " this=", this);
    if (upload_ && upload_->block != block)
        return assertFailed("m_waiting_confirmID == block", RESULT_NOT_INITIALIZED);
    // Has to come before SendCache, which would take the block for one that still waits.
    upload_.reset();
    if (first_ == block) first_.reset();
    return SendCache();
}

// Brings a block forward in whichever direction it travels: one in the queue moves to its front,
// and one that isn't queued is requested, unless the queue is empty and its file is being
// uploaded. The requests name no owner, so they work for known files only.
int CArmCacheMgr::SetFirstCacheData(FileBlockId block) {
    logInfo("CCacheMgr::SetFirstCacheData, dwFileHandle=", block.fileHandle,
            ", dwBlockHandle=", block.blockId, " this=", this);
    if (sendQueue_.empty()) {
        if (!IsUploading(block.fileHandle)) return RequestCacheData({}, block, 0, plainRequest_);
        first_ = block;
        // IsUploading has shown that upload_ is set. With first_ set beforehand, these pieces skip
        // the pause after a refusal.
        if (upload_->block == block) SendWaitData();
        return RESULT_OK;
    }

    first_ = block;
    const auto queued = std::ranges::find(sendQueue_, block);
    if (queued == sendQueue_.end()) {
        std::ignore = RequestCacheData({}, block, 0, plainRequest_);
    } else if (queued != sendQueue_.begin()) {
        // The others keep their order: from A B C D, with C wanted, comes C A B D.
        std::rotate(sendQueue_.begin(), queued, queued + 1);
        std::ignore = SendCache();
    }
    return RESULT_OK;
}

// RESULT_OK means that the block is here already, and RESULT_NO_ROOM that it is still to come. The
// kind of request is kept for those that the timer or a new owner causes later.
int CArmCacheMgr::RequestCacheData(Owner owner, FileBlockId block, uint8_t priority,
                                   bool plainRequest) {
    logInfo("CCacheMgr::RequestCacheData, dwUserID=", owner.node,
            ", dwFileHandle=", block.fileHandle, ", dwBlockHandle=", block.blockId,
            ", nPriority=", priority, " this=", this);
    plainRequest_ = plainRequest;
    if (owner.node == NodeId{} && !files_.contains(block.fileHandle)) return RESULT_NOT_FOUND;
    files_.try_emplace(block.fileHandle, File{owner, false});
    // The lookup also makes the entry for a new block, and that is needed: pieces and URLs for
    // blocks without an entry are dropped.
    if (blocks_[block].whole) return RESULT_OK;

    // Block 1 is asked for at once even at priority 3, while block 5 at priority 3 waits for the
    // timer.
    if (priority <= 1 || block.blockId <= 1) {
        requests_.SetCurrent(block, plainRequest);
        // Otherwise the timer could ask a second time for what is requested here.
        requests_.Remove(block);
        SendRequest(block, priority);
    } else {
        requests_.Add({block, priority});
    }
    return RESULT_NO_ROOM;
}

void CArmCacheMgr::SendRequest(FileBlockId block, uint8_t priority) {
    const CVmSvrRequestCacheDataRqst request{.userId = OwnerOf(block.fileHandle),
                                             .fileHandle = block.fileHandle,
                                             .blockId = block.blockId,
                                             .priority = priority};
    // A failure is only logged. The block stays incomplete in blocks_, where Requeue finds it when
    // the owner changes.
    const int result =
        plainRequest_ ? conf_.Send(request) : conf_.Send(CVmSvrRequestCacheDataRqstEx{request});
    logInfo("CCacheMgr::SendRequest, send to server, dwUserID=", request.userId,
            ", dwFileHandle=", block.fileHandle, ", dwBlockHandle=", block.blockId,
            ", nPriority=", priority, ", rv=", result, " this=", this);
}

// RESULT_OK comes once, with the piece that completes the block. RESULT_NO_ROOM means that more is
// needed, also when this piece was passed over.
int CArmCacheMgr::HandleCacheDataReveive(FileBlockId block, uint32_t totalLength, uint32_t position,
                                         const CDataPackage& piece) {
    const auto found = blocks_.find(block);
    if (found == blocks_.end()) return RESULT_NOT_FOUND;
    Block& held = found->second;
    const uint32_t length = piece.GetPackageLength();
    if (held.whole) return RESULT_ALREADY_EXISTS;
    // The sum needs 64 bits: position 0xFFFFFFFF and length 2 would wrap to 1 and pass.
    if (totalLength > largestBlock || uint64_t{position} + length > totalLength)
        return RESULT_INVALID_ARGUMENT;

    // A first piece that has everything, or belongs to another block, makes a fresh start. Of the
    // others only the one that continues the block is taken: repeats and gaps would corrupt it.
    if (position == 0 && (totalLength != held.totalLength || length > held.data.GetPackageLength()))
        held = {CDataPackage(totalLength), totalLength, false};
    // The length held so far is the position expected next. With 16,384 of 40,000 bytes here, a
    // piece at 16,384 is added, while a repeat at 0 of the same length and a piece at 32,768 are
    // both passed over.
    if (position != held.data.GetPackageLength() || totalLength != held.totalLength)
        return RESULT_NO_ROOM;
    piece.VisitUnread([&](std::string_view part) { held.data.Write(part.data(), part.size()); });
    held.whole = position + length == totalLength;
    logInfo("CCacheMgr::HandleCacheDataReveive, dwFileHandle=", block.fileHandle,
            ", dwBlockID=", block.blockId, ", dwBlockLen=", totalLength, ", dwPos=", position,
            ", datalen=", length, ", is get whole=", held.whole, " this=", this);
    return held.whole ? RESULT_OK : RESULT_NO_ROOM;
}

// Null for a block that is unknown or incomplete. The pointer leads into blocks_ and holds until
// the file is cancelled.
const CDataPackage* CArmCacheMgr::GetCacheData(FileBlockId block) const {
    const auto found = blocks_.find(block);
    return found != blocks_.end() && found->second.whole ? &found->second.data : nullptr;
}

void CArmCacheMgr::HandleCacheURL(FileBlockId block, const std::string& url, uint32_t destination) {
    logInfo("CArmCacheMgr::HandleCacheURL,dwFileHandle=", block.fileHandle,
            ", dwBlockID=", block.blockId, ", strURL=", loggableUrl(url), " this=", this);
    if (url.empty() || !blocks_.contains(block)) return;
    auto& download = downloads_[block];
    // A download that is under way gets the new URL, and keeps the destination it began with.
    if (download) return download->SetUrl(url);
    download = std::make_unique<CHttpDownload>(url, [this, block, destination](CDataPackage body) {
        OnGetData(block, destination, std::move(body));
    });
}

void CArmCacheMgr::OnGetData(FileBlockId block, uint32_t destination, CDataPackage body) {
    logInfo("CArmCacheMgr::OnGetData,dwFileHandle=", block.fileHandle,
            ", dwBlockID=", block.blockId, ", dwDestID=", destination, " this=", this);
    // This destroys the download whose callback is running, along with what its lambda captured.
    // The arguments were passed by value and can still be used.
    downloads_.erase(block);
    // Read before the body is moved into the answer.
    const uint32_t length = body.GetPackageLength();
    conf_.HandleRoomData(CVmPduBase(CVmSvrRequestCacheDataRspn{.channel = destination,
                                                               .fileHandle = block.fileHandle,
                                                               .blockId = block.blockId,
                                                               .blockLength = length,
                                                               .data = std::move(body)}),
                         length);
}

int CArmCacheMgr::CancelCacheData(uint32_t fileHandle) {
    logInfo("CCacheMgr::CancelCacheData, dwFileHandle=", fileHandle, " this=", this);
    // Noted first, because the upload is gone by the time the next block may start. That block
    // waits until the cancellation has been sent.
    const bool wasUploading = IsUploading(fileHandle);
    if (wasUploading) upload_.reset();
    std::erase_if(sendQueue_, [&](FileBlockId block) { return block.fileHandle == fileHandle; });
    int result = RESULT_OK;
    if (const auto owner = CancelAllCacheData(fileHandle))
        result = conf_.Send(CVmSvrCancelCacheDataRqst{.userId = *owner, .fileHandle = fileHandle});
    if (wasUploading) std::ignore = SendCache();
    return result;
}

// Leaves the upload and the queue alone; queued blocks of this file drop out in SendCache, since
// their data is gone. For an unknown file nothing is sent.
int CArmCacheMgr::CancelRequestCacheData(uint32_t fileHandle) {
    logInfo("CCacheMgr::CancelRequestCacheData, dwFileHandle=", fileHandle, " this=", this);
    const auto owner = CancelAllCacheData(fileHandle);
    if (!owner) return RESULT_OK;
    return conf_.Send(CVmSvrCancelRequestCacheDataRqst{
        .userId = *owner, .fileHandle = fileHandle, .blockId = 0xFFFFFFFF});
}

/// Forgets the file, and gives its owner if it was known.
std::optional<NodeId> CArmCacheMgr::CancelAllCacheData(uint32_t fileHandle) {
    const auto ofFile = [&](const auto& entry) { return entry.first.fileHandle == fileHandle; };
    std::erase_if(blocks_, ofFile);
    std::erase_if(downloads_, ofFile);
    requests_.RemoveFile(fileHandle);
    if (first_ && first_->fileHandle == fileHandle) first_.reset();
    const auto file = files_.extract(fileHandle);
    return file ? std::optional(file.mapped().owner.node) : std::nullopt;
}

// Puts the block at the front, to be sent again from its beginning. Nothing is sent here; the
// caller goes on to SendCache when it is ready.
void CArmCacheMgr::Interrupt() {
    if (upload_) sendQueue_.push_front(upload_->block);
    upload_.reset();
}

int CArmCacheMgr::ResetFileHandleOwner(uint32_t fileHandle, NodeId owner, bool sender,
                                       bool resendAll) {
    logInfo("CCacheMgr::ResetFileHandleOwner, dwFileHandle=", fileHandle, ", dwUserID=", owner,
            ", bOwner=", sender, ", bForce2Svr=", resendAll, " this=", this);
    const auto file = files_.find(fileHandle);
    if (file == files_.end()) return RESULT_OK;
    // When the session has registered again, all of its files have got their new owner.
    if (file->second.owner.node == owner && file->second.sender == sender) return RESULT_OK;
    // Set before Requeue, whose requests look the owner up.
    file->second.owner.node = owner;
    Requeue(fileHandle, sender, resendAll);
    if (sender) std::ignore = SendCache();
    return RESULT_OK;
}

// Nothing leaves before every file has its new owner.
void CArmCacheMgr::ResetSessionFileHandles(Owner owner, bool resendAll) {
    bool sends = false;
    for (auto& [handle, file] : files_) {
        if (file.owner.sessionType != owner.sessionType) continue;
        file.owner = owner;
        // For a received file requests leave within this call, so its owner is set just before.
        // Uploads wait for the end of the loop.
        Requeue(handle, file.sender, resendAll);
        sends |= file.sender;
    }
    if (sends) std::ignore = SendCache();
}

// For a sender, an upload under way starts again, and with resendAll all the blocks of the file
// are queued anew. For a receiver, incomplete blocks are requested from the new owner.
void CArmCacheMgr::Requeue(uint32_t fileHandle, bool sender, bool resendAll) {
    // Done before the queue is cleared, so that with resendAll the interrupted block isn't in it
    // twice. Without resendAll it stays at the front.
    if (sender && IsUploading(fileHandle)) Interrupt();
    if (sender && !resendAll) return;
    if (sender)
        std::erase_if(sendQueue_, [&](FileBlockId each) { return each.fileHandle == fileHandle; });

    // The blocks of a file lie next to each other in blocks_: with (7,1), (7,2) and (8,1), file 7
    // gives the first two and the loop ends at the third.
    for (auto held = blocks_.lower_bound({fileHandle, 0});
         held != blocks_.end() && held->first.fileHandle == fileHandle; ++held) {
        if (sender) {
            // Incomplete blocks are queued too, and SendCache drops them when their turn comes.
            sendQueue_.push_back(held->first);
        } else if (!held->second.whole && !requests_.Has(held->first)) {
            SendRequest(held->first, 1); // the answer to the first request is lost
        }
    }
}

// An unknown file gives the empty NodeId and no error.
NodeId CArmCacheMgr::OwnerOf(uint32_t fileHandle) const {
    const auto file = files_.find(fileHandle);
    return file == files_.end() ? NodeId{} : file->second.owner.node;
}

// True for any block of the file. Callers rely on upload_ being set when it is.
bool CArmCacheMgr::IsUploading(uint32_t fileHandle) const {
    return upload_ && upload_->block.fileHandle == fileHandle;
}
