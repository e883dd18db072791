#pragma once

#include <deque>
#include <map>

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/conference/messages/CVmPduBase.h"
#include "kit/conference/net/IArmTransport.h"

class CArmNet;

/// Plays the server of a conference with one participant, inside the process. Every 500 ms it
/// answers what was asked and hands back what a server would reflect. It announces no sessions.
class CFakeSvr final : public CReferenceControlT<IArmTransport>, private CTimerWrapperSink {
public:
    CFakeSvr(CArmNet& owner, bool command);
    ~CFakeSvr() override;

    int Connect(const CNetAddress&, const std::string&) override;
    void Close() override;
    int SendData(CDataPackage& package, SendFlags flags) override;

    bool IsWritable() const override { return true; }
    bool HasQueued(bool) const override { return false; }
    void ClearSaved() override {}
    int QueryOption(bool, uint32_t&) override { return RESULT_OK; }
    int SetBW(uint32_t) override { return RESULT_OK; }
    uint32_t GetRtt() override { return 0; }
    void SetVoiceUnlimited(bool) override {}
    uint32_t TakeSentBytes() override { return 0; }

private:
    void OnTimer(CTimerWrapper* timer) override;
    bool OnRecvData(CDataPackage& package);
    bool AnswerConference(const CVmPduBase& pdu);
    bool AnswerRoom(const CVmPduBase& pdu);
    bool AnswerSession(const CVmPduBase& pdu);
    void HandleJoin();
    void HandleCreateSession(const CVmSvrRoomCreateSessRqst& request);
    void HandleAppData(const CVmSvrSessAppData& message);
    void HandleSessionResources(const CVmSvrSessUpdateResourceRqst& request);

    template <class Message>
    void Deliver(const Message& message);
    template <class Request, class Message>
    void Answer(const Request& request, Message answer);

    void AddRoomChannels();
    ResourceItem WithNewChannel(ResourceItem item);
    ResourceItem NewChannel(std::string name);
    NodeId NewNode() { return NodeId{0x400100 + nodes_++ % 256}; }
    uint32_t NewRoom() { return 0x400000 + rooms_++ % 16384 * 256; }

    CArmNet* owner_; // none once it is closed
    const bool command_;
    bool ready_ = false;
    std::deque<CDataPackage> requests_;
    std::deque<CDataPackage> echoes_;
    CTimerWrapper timer_;

    uint32_t channels_ = 1;
    uint32_t rooms_ = 2;
    uint32_t nodes_ = 0;
    uint32_t fileHandles_ = 1;
    uint8_t documentHandles_ = 0;
    ResourceList roomChannels_;
    std::map<uint32_t, ResourceList> sessions_; // their ids are their types
};
