#pragma once

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/room/desktop/ScreenEncoder.h"
#include "kit/room/module/ModuleBase.h"
#include "kit/room/module/ModuleWorker.h"

class H264_DECODER;

/// The shared desktop, mine or another's; one user shares at a time. Of my own, one frame is under
/// way at most: it is encoded, waits for its time, is sent, and only then the next one is taken.
class ModuleAs final : public ModuleBase, CTimerWrapperSink {
public:
    static constexpr SessionType sessionType = SESSION_AS;

    explicit ModuleAs(RoutineCore& routine);
    ~ModuleAs() override;

    bool AsBegin(bool flag);
    /// Ends my share, or asks the user who shares to end his.
    bool AsEnd();
    void ForceKeyFrame();
    void OnUserJoin();

    void SetFeature(const ConferenceSettings& settings) override;
    void OnClassEnd() override;
    void OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                           IFileBlock* fileBlock) override;
    void OnUnRegister(int reason) override;
    void OnUpdateResource(const std::vector<MeetingResourceUpdate>& updates) override;
    void OnChannelSubscribe(bool noSubscriber, uint32_t channel) override;

private:
    uint32_t GetAsChannel() const;
    bool SendCommand(AsCommand command);
    void EndShare();

    void EncodeNext();
    void OnEncoded(std::optional<ScreenEncoder::Frame> frame);
    void SendWaiting();
    bool SendOnAsChannel(const std::optional<std::string>& bytes, SendFlags flags);
    void StopEncoding();
    void OnTimer(CTimerWrapper* timer) override;

    void OnData(SendFlags flags, UserId sender, std::string_view bytes) override;
    bool HasSay(UserId sender) const;
    void HandleCommand(AsCommand command, UserId sender);
    void HandleInfo(const pdu_as_info& info);
    void HandleFrame(const pdu_as_data& data);
    void Decode(const pdu_as_data& data, uint64_t number); // on the decoder's thread

    int frameRate_ = 3;
    bool reduce_ = true;
    bool sharing_ = false;
    UserId owner_{}; // who shares; 0 also when that isn't known

    std::shared_ptr<ScreenEncoder> encoder_; // while I share
    std::optional<ScreenEncoder::Frame> waiting_;
    CTimeValueWrapper lastSent_{};
    CTimerWrapper sendTimer_;
    CTimerWrapper latecomerTimer_;
    bool moreLatecomers_ = false; // since latecomerTimer_ was started

    uint64_t framesReceived_ = 0;
    uint64_t lastHidden_ = 0;               // frames up to this one aren't shown
    std::unique_ptr<H264_DECODER> decoder_; // used on the decoder's thread
    bool hadKeyFrame_ = false;              // used on the decoder's thread
    std::atomic<int> picturesWaiting_{0};

    ModuleWorker encodeThread_;
    ModuleWorker decodeThread_;
};
