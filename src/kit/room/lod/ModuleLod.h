#pragma once

#include "kit/room/lod/CVmLiveOnDemand.h"
#include "kit/room/lod/LodItem.h"
#include "kit/room/module/ModuleBase.h"

/// What a participant asks of the one who has a local item.
struct LodCommand {
    enum class Code : uint8_t { Play = 1, Stop, Skip, PlayFailed };

    static constexpr uint16_t type = 0x0E01;
    Code code{};
    std::string itemId{};
    uint32_t time = 0;
    uint32_t loopCount = 0;
};

using LodPdu = ModulePdu<LodCommand>;

/// The media files that can be played into the class, and the one that is. Their sound and pictures
/// come through the audio and the video module.
class ModuleLod final : public ModuleBase, ILivedemandSink {
public:
    static constexpr SessionType sessionType = SESSION_LOD;

    explicit ModuleLod(RoutineCore& routine) : ModuleBase(routine) {}

    bool AddLocalItem(const std::string& name, const std::string& url);
    bool RemoveLodItem(const std::string& id);

    /// Goes on where the item has stopped. Only another's local item starts at the given time.
    bool PlayLod(const std::string& id, uint32_t startTime, uint32_t loopCount);
    // For the current item.
    bool SkipLod(const std::string& id, uint32_t time);
    bool PauseLod(const std::string& id);
    bool StopLod(const std::string& id, uint32_t played = 0);

    const LodMediaSettings& GetFeature() const { return media_; }
    bool SetLodFeature(const LodMediaSettings& settings); // a number of 0 or less stays as it is

    void SetFeature(const ConferenceSettings& settings) override;
    void OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                           IFileBlock* fileBlock) override;
    void OnUnRegister(int reason) override;
    void OnNewClass() override;

private:
    using Item = std::shared_ptr<LodItem>;
    enum class PlayState { Playing, Stopped, Paused };

    void OnData(SendFlags flags, UserId sender, std::string_view bytes) override;

    void OnStartLiveOnDemandConfirm(int result, const std::string& url, uint32_t total,
                                    uint32_t loopCount, uint32_t start) override;
    void OnStopLiveOnDemandConfirm(int result, const std::string& url, uint32_t played,
                                   uint32_t total) override;
    void OnSkipLiveOnDemandConfirm(int result, const std::string& url, uint32_t time) override;
    void OnFileInit(int result, const std::string& url, uint32_t total) override;
    void OnLiveOnDemandStatus(const std::string& url, uint32_t position) override;
    int SendLiveOnDemandData(const CDataPackage& package, SendFlags flags) override;

    void UpdateLodResource();
    void ExceptionRollback();
    void OnCommand(const LodCommand& command);
    bool Carry(const LodCommand& command);
    bool Order(const LodCommand& command);
    bool IsOthersLocal(const std::string& id) const;

    Item AddLodItem(const std::string& id);
    void DeleteItem(const Item& item);
    Item FindExactly(const std::string& id) const;
    Item FindItem(const std::string& idOrUrl) const;
    Item Current(const std::string& id) const; // when it has that id

    CVmLiveOnDemand client_{*this};
    std::vector<std::string> sourceIds_; // of what the site offers in the codec of the class
    LodMediaSettings media_;
    std::vector<Item> items_;
    Item current_;
    PlayState playState_ = PlayState::Stopped;
    bool paused_ = false;
    bool interrupted_ = false; // the current item played when the session went
};
