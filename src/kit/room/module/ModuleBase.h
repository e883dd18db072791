#pragma once

#include <functional>
#include <memory>

#include "kit/conference/meeting/IMeetingSession.h"
#include "kit/room/module/ModuleBytes.h"
#include "kit/room/module/RoomResourceList.h"
#include "kit/room/module/SessionType.h"

class CThreadWrapper;
class RoutineCore;
struct ConferenceSettings;

/// A module's side of its session. The routine makes a module on first use and keeps it over all
/// joins; each of them brings it a new session. A module names its own in
/// `static constexpr SessionType sessionType`, and has a row in routine/Modules.cpp.
class ModuleBase : public IMeetingSessionSink {
public:
    ~ModuleBase() override;

    /// Registers on the session; OnRegisterConfirm follows.
    bool Init(IMeetingSession* session);
    /// Takes the module's part of the settings: after each Init, and for some modules on a change.
    virtual void SetFeature(const ConferenceSettings&) {}
    /// I leave the class, or am out of it: no device of mine may go on.
    virtual void OnClassEnd() {}
    /// A join from outside begins another class: what is kept over a rejoin has to go.
    virtual void OnNewClass() {}

    bool HasSession() const { return static_cast<bool>(session_); }
    bool IsReady() const { return session_ && registered_; }
    UserId FindUser(NodeId node) const; // 0 without a session

    // A module that overrides one of these three calls it first.
    void OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                           IFileBlock* fileBlock) override;
    void OnUnRegister(int reason) override;
    void OnUpdateResource(const std::vector<MeetingResourceUpdate>& updates) override;

    // Session data and user data both end in OnData.
    void OnSessionData(SendFlags flags, UserId sender, std::string_view bytes) override;
    void OnUserData(SendFlags flags, UserId sender, uint32_t channel,
                    std::string_view bytes) override;

    void OnSetUserData(const std::string&, const std::string&) override {}
    void OnSetUserData(const std::string&, int64_t) override {}
    void OnTokenResponse(int, const MeetingToken&) override {}
    void OnTokenListNotify(UserId, const MeetingToken&) override {}
    void OnChannelSubscribe(bool /*noSubscriber*/, uint32_t /*channel*/) override {}

protected:
    /// A module that shares files in blocks names itself.
    explicit ModuleBase(RoutineCore& routine, IFileBlockSink* fileSink = nullptr);

    virtual void OnData(SendFlags, UserId /*sender*/, std::string_view /*bytes*/) {}

    bool IsFailover() const { return failover_; } // of the last registration
    uint32_t GetDefaultChannel() const { return defaultChannel_; }
    NodeId GetMyNodeId() const;
    RoomResourceList& GetResources() { return resources_; }
    const RoomResourceList& GetResources() const { return resources_; }

    /// The session's result, RESULT_FAILURE without one. Reliable data comes back to me too. From
    /// another thread than the main one the data is posted there, and the result is RESULT_OK.
    int SendData(uint32_t channel, SendFlags flags, std::string_view bytes, bool reliable = false);
    int SendToUser(UserId user, SendFlags flags, std::string_view bytes);
    /// Sends to the server. False unless ready.
    bool SendToGroup(SendFlags flags, std::string_view bytes, bool reliable = false);

    /// A module message on the default channel.
    template <class Message>
    bool SendToAll(const Message& message, bool reliable = false,
                   SendFlags flags = SendFlags::Command) {
        const auto bytes = toBytes(message);
        return bytes && SendData(defaultChannel_, flags, *bytes, reliable) == RESULT_OK;
    }
    template <class Message>
    bool SendToServer(const Message& message, bool reliable = false) {
        const auto bytes = toBytes(message);
        return bytes && SendToGroup(SendFlags::Command, *bytes, reliable);
    }

    // Each call answers whether the session took the request. The server's answer is an update.
    bool UpdateResource(const std::vector<MeetingResourceUpdate>& updates);
    bool AddChannel(const std::string& name, UserId owner = {});
    bool RemoveChannel(uint32_t channel);
    bool JoinChannel(uint32_t channel);
    bool LeaveChannel(uint32_t channel);

    // As IFileBlock has them; false while the module has none.
    bool AllocFileHandle(uint32_t count);
    bool SendCacheData(FileBlockId block, std::string_view bytes);
    bool SetFirstCacheData(FileBlockId block);
    bool CancelCacheData(uint32_t fileHandle);
    bool RequestCacheData(FileBlockId block, uint8_t priority);
    bool CancelRequestCacheData(uint32_t fileHandle);
    bool ResetFileHandleOwner(uint32_t fileHandle, bool sender);

    /// From any thread of the module's. The work is dropped when the module is gone by then.
    void PostToMain(std::function<void()> work);

    RoutineCore& routine_;

private:
    bool UpdateChannel(UpdateAction action, uint32_t channel, const std::string& name = {},
                       UserId owner = {});
    void DropSession();

    IFileBlockSink* const fileSink_;
    const CSmartPointerT<CThreadWrapper> mainThread_;
    const std::shared_ptr<void> life_ = std::make_shared<bool>();

    CSmartPointerT<IMeetingSession> session_;
    IFileBlock* fileBlock_ = nullptr; // a part of the session
    RoomResourceList resources_;
    uint32_t defaultChannel_ = 0;
    bool registered_ = false;
    bool failover_ = false;
};
