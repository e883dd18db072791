/*
 * Declares the adapter between a module's session interface and the session below it. The module
 * holds it by reference count and calls its public side, the lower session reports through a
 * private sink base, and file requests go through another private base that is handed out on
 * registration. The object can outlive the meeting, so open_ guards both meeting_ and the
 * requests. Sending may happen on any thread, which is why the state it reads is atomic or
 * constant.
 */
#pragma once

#include <atomic>

#include "kit/conference/room/IVMSession.h"

class CSimpleConfWrapper;

/// A session of the conference as its module uses it: with user ids in place of node ids.
class CSimpleSession final : public CReferenceControlT<IMeetingSession>,
                             private IVMSessionSink,
                             private IFileBlock {
public:
    // Attaches to the session at once. The meeting is kept as a plain pointer, so it must call
    // Close before it goes away.
    CSimpleSession(uint16_t type, CSmartPointerT<IVMSession> session, CSimpleConfWrapper& meeting);
    // The session below may live on, so it must stop reporting to this object.
    ~CSimpleSession() override { Close(); }

    // False once closed, even for the same session, so a search by session passes over dead
    // wrappers.
    bool Wraps(const IVMSession* session) const { return open_ && session_ == session; }
    /// The meeting lets go of the session, which the module may hold for longer.
    void Close();

    int Register(IMeetingSessionSink* sink, IFileBlockSink* fileSink) override;
    void Detach() override;
    int UpdateResource(const std::vector<MeetingResourceUpdate>& updates) override;
    int SendData(uint32_t destination, SendFlags flags, std::string_view bytes,
                 bool reliable) override;
    int SendToGroup(Group group, SendFlags flags, std::string_view bytes, bool reliable) override;
    int Unicast(UserId user, SendFlags flags, std::string_view bytes) override;
    int SetSessionData(const std::string& key, const std::string& value) override;
    int SetSessionDataInt(const std::string& key, uint64_t value) override;
    int SetToken(const MeetingToken& token, bool clientOwner) override;
    NodeId GetMyUserId() const override { return me_; }
    UserId FindUser(NodeId node) const override;

private:
    // Private here, but callable through the IFileBlock pointer that OnRegisterConfirm gives to
    // the module.
    int AllocFileHandle(uint32_t count) override;
    int SendCacheData(FileBlockId block, std::string_view bytes) override;
    int SetFirstCacheData(FileBlockId block) override;
    int CancelCacheData(uint32_t fileHandle) override;
    int RequestCacheData(FileBlockId block, uint8_t priority, bool plainRequest) override;
    int CancelRequestCacheData(uint32_t fileHandle) override;
    int ResetFileHandleOwner(uint32_t fileHandle, bool sender) override;

    void OnRegisterConfirm(int result, NodeId me, uint32_t groupId,
                           const std::vector<ResourceItem>& resources) override;
    void OnUnregister(int reason) override;
    void OnUpdateResource(const std::vector<ResourceUpdateItem>& updates) override;
    void OnReceiveData(const DataRoute& route, const CDataPackage& data) override;
    void OnChannelSubscribe(bool noSubscriber, uint32_t channel) override;
    void OnAllocFileHandle(uint32_t firstHandle, uint32_t count) override;
    void OnSendCacheData(FileBlockId block, int result) override;
    void OnRequestCacheData(FileBlockId block, const CDataPackage& data) override;
    void OnSetUserData(const std::string& key, const std::string& value) override;
    void OnSetUserData(const std::string& key, int64_t value) override;
    void OnTokenConfirm(int result, const MeetingToken& token) override;
    void OnTokenNotify(NodeId owner, const MeetingToken& token) override;

    const uint16_t type_;
    const CSmartPointerT<IVMSession> session_; // kept to the end: another thread may be sending
    CSimpleConfWrapper* meeting_;              // there for as long as this is open
    // Neither sink is owned. Both are used on the main thread only, so they need no atomics; null
    // means that their events are dropped.
    IMeetingSessionSink* sink_ = nullptr;
    IFileBlockSink* fileSink_ = nullptr;
    // Starts as true and is then set to the result of Init in the constructor. Once false, it
    // never turns true again.
    std::atomic<bool> open_{true};
    // My id in this session, not the one in the room; OnTokenNotify works with the difference
    // between the two.
    std::atomic<NodeId> me_{};
    std::atomic<uint32_t> groupId_{0};
    std::atomic<uint32_t> rootServerId_{0};
};
