#pragma once

#include <cassert>
#include <map>

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/base/thread/MainThread.h"
#include "kit/room/Routine.h"
#include "kit/room/routine/RoutineSinks.h"

class Config;
class ModuleBase;
class RoomImpl;
class WebLaunchParser;
struct LaunchData;

/// The routine as its own parts see it: it owns configuration, room, modules and timers, and takes
/// their events to the sinks. KtRoutineImpl adds the operations that only hand on.
///
/// The routine outlives every call of a sink, also one that releases it: its parts go on after
/// such a call, and are no longer heard.
class RoutineCore : public IRoutine, private CTimerWrapperSink {
    template <class Event>
    class SinkCall;

public:
    void Release() override;

    Config& GetConfig() { return *config_; }
    RoomImpl& GetRoom() {
        assert(isMainThread());
        return *room_;
    }
    const UserInfo& Me() const;
    const RoutineEngines& GetEngines() const { return engines_; }

    /// Made on first use. None for a type that has no module.
    ModuleBase* GetModule(uint16_t sessionType);
    template <class Module>
    Module& GetModule() {
        return static_cast<Module&>(*GetModule(Module::sessionType));
    }
    std::vector<ModuleBase*> GetModules() const; // those that were made

    /// For one call, on the main thread: Sink<IChatEvent>()->OnChatEnabled(true). The events below
    /// do more than call a sink, and go through their forwarders.
    template <class Event>
    SinkCall<Event> Sink() {
        return SinkCall<Event>(*this);
    }

    int SettingQuery(const std::string& key, std::string& value);
    int SettingQueryNumber(const std::string& key, uint32_t& value);
    int SettingSave(const std::string& key, const std::string& value);
    int SettingSaveNumber(const std::string& key, int value);

    /// Without launch data the launch has failed.
    void OnWebLaunch(const LaunchData* launch, const std::string& reason);
    void NotifyUpgrade(const std::string& downloadUrl);

    void OnRoomJoin(int result, UserId me, bool failover);
    void OnRoomLeave(RoomLeaveReason reason);
    void OnEjected(bool withReason);
    void OnRoomReconnectiong();
    void OnRoomStatus(STATE state);
    void OnRoomRecordStatus(STATE state);
    void OnRoomData(const std::string& key, int64_t value);
    void OnUserJoin(const UserInfo& user);
    void OnRollcall(int seconds);
    void Lottery(int type, const std::string& winners);

    void OnAudioDeviceAvailable(bool mic, bool available);
    void OnAudioDeviceOpened(bool mic);
    void OnAudioDeviceClosed(bool mic);
    void OnAudioVolume(bool mic, int volume);
    void OnAudioLevel(bool mic, int level, UserId user = {}); // no user: the mix

    void OnCameraAvailable(bool available);
    void OnCameraActivated();
    void OnCameraInactivated();
    bool OnStartCapture(IVideoDataSink* sink, const std::string& camera, int width, int height,
                        int frameRate);
    bool OnStopCapture();
    void OnDocGotoPage(uint32_t docId, uint32_t pageId, int step);

    // OnRenderVideo and the two OnAs functions may be called on any thread.
    void OnRenderVideo(UserId user, const VideoRenderFormat& format,
                       std::span<const uint8_t> picture);
    bool OnAsCaptureFrame(std::string& picture, int& width, int& height);
    int OnAsGetFrameRate();

    bool ConnectWithLaunchCode(const std::string& code) override;
    bool ConnectWithKeyValue(const std::string& launchText) override;
    bool RoomJoin() override;
    bool RoomLeave(bool endClass) override;
    bool RoomRollcallAck() override;

protected:
    explicit RoutineCore(RoutineEngines engines);
    ~RoutineCore() override;

    /// For the derived class's destructor: modules may call its operations until they are gone.
    void DestroyModules();

    RoutineSinks sinks_;

private:
    template <class Event>
    class SinkCall {
    public:
        explicit SinkCall(RoutineCore& routine) : routine_(routine) {
            assert(isMainThread());
            ++routine_.sinkCalls_;
        }
        SinkCall(const SinkCall&) = delete;
        ~SinkCall() { routine_.EndSinkCall(); }

        Event* operator->() const { return routine_.sinks_.Get<Event>(); }

    private:
        RoutineCore& routine_;
    };

    enum class Life { Owned, ReleasedInCall, Ending };

    void EndSinkCall();
    void OnTimer(CTimerWrapper* timer) override;
    void CancelTimers();
    void TakeWaitingLaunch();
    void RequestKeyFrames();

    const RoutineEngines engines_;
    Life life_ = Life::Owned;
    int sinkCalls_ = 0;
    bool capturing_ = false;
    bool leaveNotified_ = false;

    const std::unique_ptr<Config> config_;
    const std::unique_ptr<WebLaunchParser> launchParser_;
    const std::unique_ptr<RoomImpl> room_;
    std::unique_ptr<LaunchData> waitingLaunch_; // one that came during a class
    std::map<uint16_t, std::unique_ptr<ModuleBase>> modules_;

    CTimerWrapper reJoinTimer_;
    CTimerWrapper joinFinishTimer_;
    CTimerWrapper rollcallTimer_;
    CTimerWrapper networkTimer_;
};
