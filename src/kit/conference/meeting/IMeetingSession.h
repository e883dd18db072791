#pragma once

#include "kit/base/core/CReferenceControlT.h"
#include "kit/base/core/SharedBytes.h"
#include "kit/conference/meeting/MeetingTypes.h"

/// One block of a file that is shared in the conference.
struct FileBlockId {
    uint32_t fileHandle = 0;
    uint32_t blockId = 0;

    auto operator<=>(const FileBlockId&) const = default;
};

class IFileBlockSink {
public:
    virtual ~IFileBlockSink() = default;

    virtual void OnAllocFileHandle(uint32_t firstHandle, uint32_t count) = 0;
    /// The server has stored the block.
    virtual void OnSendCacheData(FileBlockId block, int result) = 0;
    /// A block that is there already comes from inside RequestCacheData.
    virtual void OnRequestCacheData(FileBlockId block, const SharedBytes& bytes) = 0;
};

/// Shares files in blocks. It lives as long as its IMeetingSession is held.
class IFileBlock {
public:
    virtual int AllocFileHandle(uint32_t count) = 0;

    virtual int SendCacheData(FileBlockId block, std::string_view bytes) = 0;
    /// Makes the block the next one that is sent or fetched.
    virtual int SetFirstCacheData(FileBlockId block) = 0;
    virtual int CancelCacheData(uint32_t fileHandle) = 0;

    /// Priorities and block ids 0 and 1 are asked for at once, others in their turn. Without the
    /// plain request the server may name an address, from which the block is then downloaded.
    virtual int RequestCacheData(FileBlockId block, uint8_t priority, bool plainRequest) = 0;
    virtual int CancelRequestCacheData(uint32_t fileHandle) = 0;

    /// Goes on with a file after a rejoin; after a failover its sender sends all of it again.
    virtual int ResetFileHandleOwner(uint32_t fileHandle, bool sender) = 0;

protected:
    ~IFileBlock() = default;
};

/// Stands for somebody whom the roster doesn't name: he hides, or had left before I came. The
/// server is 0, as a sender and as the one who acts on a user.
inline constexpr UserId UNLISTED_USER{UINT64_MAX};

/// Hears about one session, on the main thread. Bytes are there for the length of the call.
class IMeetingSessionSink {
public:
    virtual ~IMeetingSessionSink() = default;

    /// The result may carry CONF_RESULT_FAILOVER. File blocks come with a file sink only.
    virtual void OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                                   IFileBlock* fileBlock) = 0;
    virtual void OnUnRegister(int reason) = 0;
    virtual void OnUpdateResource(const std::vector<MeetingResourceUpdate>& updates) = 0;

    /// Data for me alone.
    virtual void OnSessionData(SendFlags flags, UserId sender, std::string_view bytes) = 0;
    /// Data on a channel.
    virtual void OnUserData(SendFlags flags, UserId sender, uint32_t channel,
                            std::string_view bytes) = 0;

    virtual void OnSetUserData(const std::string& key, const std::string& value) = 0;
    virtual void OnSetUserData(const std::string& key, int64_t value) = 0;
    virtual void OnTokenResponse(int result, const MeetingToken& token) = 0;
    virtual void OnTokenListNotify(UserId owner, const MeetingToken& token) = 0;

    /// What is sent to a channel without subscribers is dropped, until this comes with false.
    virtual void OnChannelSubscribe(bool noSubscriber, uint32_t channel) = 0;
};

/// The session of one module. SendData and SendToGroup may be called from any thread, the rest
/// from the main one. After OnUnRegister every request answers RESULT_NOT_AVAILABLE.
class IMeetingSession : public IReferenceControl {
public:
    enum class Group { Session, RootServer };

    virtual int Register(IMeetingSessionSink* sink, IFileBlockSink* fileSink) = 0;
    /// For sinks that go before the session does: they hear nothing more.
    virtual void Detach() = 0;

    virtual int UpdateResource(const std::vector<MeetingResourceUpdate>& updates) = 0;

    /// RESULT_NO_ROOM: the fourth package in 5 ms; RESULT_FAILURE: the bytes for this second are
    /// spent. Reliable data comes back to its sender too.
    virtual int SendData(uint32_t destination, SendFlags flags, std::string_view bytes,
                         bool reliable) = 0;
    virtual int SendToGroup(Group group, SendFlags flags, std::string_view bytes,
                            bool reliable) = 0;
    virtual int Unicast(UserId user, SendFlags flags, std::string_view bytes) = 0;

    virtual int SetSessionData(const std::string& key, const std::string& value) = 0;
    virtual int SetSessionDataInt(const std::string& key, uint64_t value) = 0;
    virtual int SetToken(const MeetingToken& token, bool clientOwner) = 0;

    /// My node id in this session; 0 before the registration is confirmed.
    virtual NodeId GetMyUserId() const = 0;
    /// Takes node ids of the room and of any session; 0 for one that nobody has had.
    virtual UserId FindUser(NodeId node) const = 0;
};
