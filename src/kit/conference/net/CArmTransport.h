#pragma once

#include <deque>

#include "kit/base/core/TimeValue.h"
#include "kit/base/net/IConnector.h"
#include "kit/conference/net/IArmTransport.h"

class CArmNet;

/// A TP connection to the conference server. While it is blocked it keeps commands, keeps voice
/// and thins it, and refuses the rest.
class CArmTransport final : public CReferenceControlT<IArmTransport>,
                            public IAcceptorConnectorSink,
                            private ITransportSink {
public:
    CArmTransport(CArmNet& owner, bool command, bool longVoiceLimit);
    ~CArmTransport() override;

    int Connect(const CNetAddress& server, const std::string& otherAddress) override;
    void Close() override;

    /// RESULT_NOT_SUPPORTED: the voice is queued, but the queue is full, so some voice gets lost.
    int SendData(CDataPackage& package, SendFlags flags) override;
    bool IsWritable() const override { return writable_; }
    bool HasQueued(bool commands) const override;
    void ClearSaved() override;

    int QueryOption(bool second, uint32_t& value) override;
    int SetBW(uint32_t bandwidth) override;
    uint32_t GetRtt() override;
    void SetVoiceUnlimited(bool unlimited) override { voiceUnlimited_ = unlimited; }
    uint32_t TakeSentBytes() override { return std::exchange(sentBytes_, 0); }

    void OnConnectIndication(int result, ITransport* transport, IAcceptorConnectorId*) override;

private:
    void Configure();
    int Send(CDataPackage& package, bool mayBeLost);
    int Flush(bool voiceToo);
    int FlushQueue(std::deque<CDataPackage>& queue, bool mayBeLost);
    int SaveVoiPPackage(const CDataPackage& package);

    void OnReceive(CDataPackage& package, ITransport*) override;
    void OnSend(ITransport*) override;
    void OnDisconnect(int reason, ITransport*) override;

    CArmNet& owner_;
    const bool command_;
    const uint32_t voiceLimit_; // ms for which voice over UDP is worth sending again
    bool udp_ = false;
    bool writable_ = false;
    bool voiceUnlimited_ = true;
    CSmartPointerT<IConnector> connector_;
    CSmartPointerT<ITransport> transport_;
    std::deque<CDataPackage> commands_;
    std::deque<CDataPackage> voice_;
    CTimeValueWrapper blockedSince_{};
    uint32_t sentBytes_ = 0;
    uint32_t discardedVoice_ = 0;
    size_t dropIndex_ = 0;
};
