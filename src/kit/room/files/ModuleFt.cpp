/*
 * Offers files to the room, sends their contents as numbered blocks and writes the blocks of
 * chosen files to disk. SendFile enters the file in files_ and announces it; Upload runs when that
 * offer arrives in HandleOffer, which also enters the files of others. SaveFile opens a target and
 * requests the blocks, which OnRequestCacheData writes until the set of received ids is complete.
 * An open source stream marks a file still to be uploaded, and an open target marks a save in
 * progress. Handles tie offers, blocks and withdrawals together, and HandleWithdraw drops the
 * entry.
 */
#include "kit/room/files/ModuleFt.h"

#include <algorithm>
#include <filesystem>
#include <random>

#include "kit/base/core/TimeValue.h"
#include "kit/base/files/Paths.h"
#include "kit/room/config/ConferenceSettings.h"
#include "kit/room/files/FtMessages.h"
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/users/UserMgr.h"

namespace {

constexpr uint64_t blockSize = 65536;

} // namespace

// Rounds up, so a partly filled last block counts: 150000 bytes give 215535 / 65536 = 3 blocks. An
// empty file has none.
uint32_t ModuleFt::File::GetBlockCount() const { return (size + blockSize - 1) / blockSize; }

// The id must be below GetBlockCount(), or the unsigned subtraction wraps. Of 150000 bytes, blocks
// 0 and 1 hold 65536 each and block 2 the remaining 18928.
uint32_t ModuleFt::File::GetBlockLength(uint32_t blockId) const {
    return std::min(blockSize, size - blockId * blockSize);
}

bool ModuleFt::SendFile(const std::string& path) {
    if (!IsReady()) return false;
    std::error_code error;
    const uintmax_t size = std::filesystem::file_size(path, error);
    // The offer carries the size in 32 bits, so a larger file can't be announced.
    if (error || size > UINT32_MAX) return false;
    std::ifstream source(path, std::ios::binary);
    if (!source) return false;

    const std::string name = nameOf(path);
    // Only what follows the last dot counts: "notes.tar.gz" gives "gz", and a name without a dot
    // gives an empty extension.
    const size_t dot = name.rfind('.');
    const pdu_ft_offer offer{.handle = NewHandle(),
                             .name = name,
                             .extension = dot == std::string::npos ? "" : name.substr(dot + 1),
                             .owner = routine_.Me().id,
                             .size = static_cast<uint32_t>(size)};
    // The entry must exist before the offer goes out, because HandleOffer takes the stream for the
    // upload from it. If sending fails, the entry goes again.
    files_[offer.handle] = {.size = offer.size, .owner = offer.owner, .source = std::move(source)};
    if (SendToAll(offer, true)) return true;
    files_.erase(offer.handle);
    return false;
}

// Only announces the removal. The entry and its transfers last until HandleWithdraw gets the
// message.
bool ModuleFt::RemoveFile(uint32_t handle) {
    return IsReady() && SendToAll(pdu_ft_withdraw{.handle = handle}, true);
}

// Returns true once the blocks are requested, not when the file is complete. Saving again replaces
// the target and forgets the received ids, so every block is written anew. The loop looks the
// handle up each time instead of using the pointer, and also ends when the last block has closed
// the target.
bool ModuleFt::SaveFile(uint32_t handle, const std::string& path) {
    File* file = FindFile(handle);
    if (!IsReady() || !file || file->size == 0) return false;
    std::ofstream target(path, std::ios::binary);
    if (!target) return false;
    file->target = std::move(target);
    file->received.clear();

    // A block that is there comes inside the call, and the sink may then cancel.
    const uint32_t blocks = file->GetBlockCount();
    for (uint32_t id = 0; id < blocks && IsSaving(handle); ++id) RequestCacheData({handle, id}, 1);
    return true;
}

bool ModuleFt::CancelSave(uint32_t handle) {
    CancelRequestCacheData(handle);
    if (File* file = FindFile(handle)) file->target.close();
    return true;
}

void ModuleFt::SetFeature(const ConferenceSettings& settings) {
    routine_.Sink<IFtEvent>()->OnFtFeature(settings.ft.maxCount, settings.ft.maxSize);
}

void ModuleFt::OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                                 IFileBlock* fileBlock) {
    ModuleBase::OnRegisterConfirm(result, resources, fileBlock);
    logInfo("ModuleFT::OnRegisterConfirm, isReady = ", IsReady(),
            ", server failover = ", IsFailover(), " this=", this);
    routine_.Sink<IFtEvent>()->OnFtJoinConfirm(IsReady());
}

uint32_t ModuleFt::NewHandle() const {
    std::random_device random;
    // Only one byte tells the files of one second apart.
    for (uint32_t second = secondsSince1970();; ++second) {
        // The top byte is random and the lower 24 bits come from the clock. If the handle is
        // taken, the next round tries the following second with a new random byte.
        const uint32_t handle = random() << 24 | (second & 0xFFFFFF);
        if (!files_.contains(handle)) return handle;
    }
}

ModuleFt::File* ModuleFt::FindFile(uint32_t handle) {
    const auto file = files_.find(handle);
    if (file != files_.end()) return &file->second;
    logWarn("ModuleFt::FindFile, handle=", handle, ", not exist! this=", this);
    return nullptr;
}

// Unlike FindFile, this logs nothing, as an unknown handle is an ordinary answer here.
bool ModuleFt::IsSaving(uint32_t handle) const {
    const auto file = files_.find(handle);
    return file != files_.end() && file->second.target.is_open();
}

void ModuleFt::Upload(uint32_t handle, File& file) {
    // Moving the stream out leaves the entry without an open source, so a repeated offer doesn't
    // start a second upload. The file closes when this returns.
    std::ifstream source = std::move(file.source);
    std::string block;
    for (uint32_t id = 0; id < file.GetBlockCount(); ++id) {
        block.resize(file.GetBlockLength(id));
        if (!source.read(block.data(), std::ssize(block)))
            return logWarn("ModuleFt::Upload, can't read block ", id, " this=", this);
        SendCacheData({handle, id}, block);
    }
}

void ModuleFt::OnData(SendFlags, UserId sender, std::string_view bytes) {
    decodeModulePdu<FtPdu>(bytes).Dispatch(
        [&](const pdu_ft_offer& offer) { HandleOffer(offer, sender); },
        [&](const pdu_ft_withdraw& withdraw) { HandleWithdraw(withdraw, sender); });
}

void ModuleFt::HandleOffer(const pdu_ft_offer& offer, UserId sender) {
    if (!routine_.GetUserTable().HasSay(sender, offer.owner)) return;
    logInfo("ModuleFt::OnFtReceiveData, handle=", offer.handle, ", size=", offer.size,
            " this=", this);
    // For a file of my own, SendFile has made the entry already, and try_emplace leaves it and its
    // stream untouched.
    const auto [entry, isNew] = files_.try_emplace(offer.handle);
    File& file = entry->second;
    if (isNew) {
        file.size = offer.size;
        file.owner = offer.owner;
    }
    if (file.size != offer.size || file.owner != offer.owner) return; // the handle is taken
    if (file.source.is_open()) Upload(offer.handle, file);
    routine_.Sink<IFtEvent>()->OnFtFile(offer.handle, offer.name, offer.size, offer.owner);
}

void ModuleFt::HandleWithdraw(const pdu_ft_withdraw& withdraw, UserId sender) {
    if (withdraw.flag != 1) return;
    const auto file = files_.find(withdraw.handle);
    if (file != files_.end() && !routine_.GetUserTable().HasSay(sender, file->second.owner)) return;
    CancelCacheData(withdraw.handle);
    // Transfers are cancelled while the entry still exists, since IsSaving needs it to see the
    // open target.
    if (IsSaving(withdraw.handle)) CancelRequestCacheData(withdraw.handle);
    files_.erase(withdraw.handle);
    routine_.Sink<IFtEvent>()->OnFtFileRemoved(withdraw.handle);
}

void ModuleFt::OnSendCacheData(FileBlockId block, int result) {
    logInfo("ModuleFt::OnSendCacheData, handle=", block.fileHandle, ", block=", block.blockId,
            ", reason=", result, " this=", this);
    File* file = result == RESULT_OK ? FindFile(block.fileHandle) : nullptr;
    if (!file || block.blockId >= file->GetBlockCount()) return;
    // A block reported twice counts once, so the part can't pass 1. With two of three blocks sent
    // it is about 0.67.
    if (!file->sent.insert(block.blockId).second) return;
    const float part =
        static_cast<float>(file->sent.size()) / static_cast<float>(file->GetBlockCount());
    routine_.Sink<IFtEvent>()->OnFtSendProgress(block.fileHandle, part);
}

void ModuleFt::OnRequestCacheData(FileBlockId block, const SharedBytes& bytes) {
    logInfo("ModuleFt::OnRequestCacheData, handle=", block.fileHandle, ", block=", block.blockId,
            " this=", this);
    File* file = FindFile(block.fileHandle);
    if (!file || !file->target.is_open() || block.blockId >= file->GetBlockCount()) return;
    // Only a block of exactly the expected length is accepted, so a short one can't count as
    // received and leave a gap.
    if (bytes->size() != file->GetBlockLength(block.blockId)) return;
    if (!file->received.insert(block.blockId).second) return;

    // Blocks may come in any order, so each is written at its own offset: block 2 starts at byte
    // 131072.
    file->target.seekp(static_cast<std::streamoff>(block.blockId * blockSize));
    file->target.write(bytes->data(), std::ssize(*bytes));
    // Closing comes before the check for failure because it flushes the buffered bytes, and an
    // error may show only then.
    if (file->received.size() == file->GetBlockCount()) file->target.close();
    if (file->target.fail()) {
        logError("ModuleFt::OnRequestCacheData, can't write, handle=", block.fileHandle,
                 " this=", this);
        CancelSave(block.fileHandle);
        return;
    }
    const auto blocks = static_cast<float>(file->received.size());
    const float part = blocks / static_cast<float>(file->GetBlockCount());
    routine_.Sink<IFtEvent>()->OnFtReceiveProgress(block.fileHandle, part, blocks);
}
