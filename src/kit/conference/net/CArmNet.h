#pragma once

#include <vector>

#include "kit/conference/net/IArmTransport.h"

/// Any call may close and release the CArmNet.
class IArmNetSink {
public:
    virtual ~IArmNetSink() = default;

    virtual void OnTransportReady(int result, bool command) = 0;
    virtual void OnTransportOver(int reason, bool command) = 0;
    virtual void OnReceive(CDataPackage& package, bool command) = 0;
    /// There is room again after a refused send.
    virtual void OnSend(bool command) = 0;
};

/// The two connections of a conference, for commands and for media, and which of them carries
/// what. The address "127.0.0.1" is answered inside the process.
class CArmNet final : public CReferenceControlT<> {
public:
    CArmNet(std::string confId, IArmNetSink* sink, bool longVoiceLimit);
    ~CArmNet() override;

    int CreateCmdTransport(const CNetAddress& server, const std::string& otherAddress);
    int CreateDataTransport(const CNetAddress& server, const std::string& otherAddress);
    /// Ends both connections. The sink hears nothing more.
    void Close();

    /// RESULT_OK: sent, or queued.
    int SendData(CDataPackage& package, SendFlags flags);
    /// The flags that put a command on the data transport.
    static constexpr SendFlags commandOnData{11};
    void ClearSaved();

    void SetVoiceOnCommand(bool on) { voiceOnCommand_ = on; }
    void SetSpeakerCount(uint32_t count);
    int SetBW(uint32_t bandwidth, bool command);

    const std::string& GetConfId() const { return confId_; }
    bool IsFakeServer() const { return fakeServer_; }
    bool IsUDP(bool command) const { return command ? commandIsUdp_ : dataIsUdp_; }
    uint32_t GetRtt() const { return command_ ? command_->GetRtt() : 0; }
    /// The bytes that left over both since the last call.
    uint32_t TakeSentBytes();

    // For the transports, which may be released in the call.
    void OnTransportReady(int result, bool command, bool udp);
    void OnTransportOver(int reason, bool command);
    void OnReceive(CDataPackage& package, bool command);
    void OnSend(bool command);

private:
    struct Pending {
        CDataPackage package;
        SendFlags flags;
    };

    int Create(bool command, const CNetAddress& server, const std::string& otherAddress);
    void Drop(bool command);
    int SendOnCommand(CDataPackage& package, SendFlags flags);
    int SendOnData(CDataPackage& package, SendFlags flags);
    void FlushPending();

    const std::string confId_;
    IArmNetSink* sink_;
    const bool longVoiceLimit_;
    CSmartPointerT<IArmTransport> command_;
    CSmartPointerT<IArmTransport> data_;
    bool fakeServer_ = false;
    bool voiceOnCommand_ = false;
    bool mediaOnData_ = true; // until the data transport turns out to be TCP: then only voice is
    bool commandIsUdp_ = false;
    bool dataIsUdp_ = false;
    std::vector<Pending> pending_; // for a data transport that isn't there yet
};
