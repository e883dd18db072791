#pragma once

#include <fstream>
#include <map>
#include <set>

#include "kit/room/module/ModuleBase.h"

struct pdu_ft_offer;
struct pdu_ft_withdraw;

/// Files that users offer to the room. Their blocks go through the server, which keeps them for
/// whoever saves the file.
class ModuleFt final : public ModuleBase, IFileBlockSink {
public:
    static constexpr SessionType sessionType = SESSION_FT;

    explicit ModuleFt(RoutineCore& routine) : ModuleBase(routine, this) {}

    /// The upload starts when the offer has come back. A file must be smaller than 4 GiB.
    bool SendFile(const std::string& path);
    bool RemoveFile(uint32_t handle);
    bool SaveFile(uint32_t handle, const std::string& path);
    bool CancelSave(uint32_t handle);

    void SetFeature(const ConferenceSettings& settings) override;
    void OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                           IFileBlock* fileBlock) override;

    void OnNewClass() override { files_.clear(); }

private:
    struct File {
        uint32_t size = 0;
        UserId owner{};
        std::ifstream source{}; // open until my offer comes back
        std::ofstream target{}; // open while it is being saved
        std::set<uint32_t> sent{};
        std::set<uint32_t> received{};

        uint32_t GetBlockCount() const;
        uint32_t GetBlockLength(uint32_t blockId) const;
    };

    uint32_t NewHandle() const;
    File* FindFile(uint32_t handle);
    bool IsSaving(uint32_t handle) const;
    void Upload(uint32_t handle, File& file);

    void OnData(SendFlags flags, UserId sender, std::string_view bytes) override;
    void HandleOffer(const pdu_ft_offer& offer, UserId sender);
    void HandleWithdraw(const pdu_ft_withdraw& withdraw, UserId sender);

    void OnAllocFileHandle(uint32_t, uint32_t) override {}
    void OnSendCacheData(FileBlockId block, int result) override;
    void OnRequestCacheData(FileBlockId block, const SharedBytes& bytes) override;

    std::map<uint32_t, File> files_; // by handle
};
