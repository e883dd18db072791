#pragma once

#include <atomic>
#include <string>

#include "kit/base/net/IConnector.h"
#include "kit/base/thread/CTimerWrapper.h"
#include "kit/base/tp/TPPdu.h"

/// One end of a TP connection: it asks to be let in, or lets the other end in, keeps the
/// connection alive, measures it and notices when it is lost. How the messages travel is the
/// business of the classes for TCP and UDP.
///
/// It lives on its network thread; options may be read and set from any thread.
class CTPBase : public CReferenceControlTimerDeleteT<ITransport>,
                public ITransportSink,
                public IAcceptorConnectorSink,
                protected CTimerWrapperSink {
public:
    static constexpr uint32_t messageLimit = 16 * 1024 * 1024; // of what a peer may announce

    ~CTPBase() override;

    int Open(ITransportSink* sink) override;
    ITransportSink* GetSink() const override { return sink_; }
    int SetOption(uint32_t option, void* argument) override;
    int GetOption(uint32_t option, void* argument) override;
    int Disconnect(int reason) override;

    /// The lower connection was made: the handshake begins.
    void OnConnectIndication(int result, ITransport* transport,
                             IAcceptorConnectorId* connector) override;

    /// For the accepting end: takes the lower connection and waits for the peer's request.
    void Accept(ITransport* transport);
    bool IsHandshaking() const { return status_ == Handshaking; }

    /// Nobody waits for the connection any more. Changes nothing once it was made.
    void CancelHandShake();

    void OnSend(ITransport* transport) override;
    void OnDisconnect(int reason, ITransport* transport) override;

protected:
    enum Status { Closed, Handshaking, Opened };

    struct Kind {
        uint32_t type;      // of the connection
        const char* client; // in the log
        const char* reader; // in the log, about what was received
    };

    /// The sink is told about the outcome of the handshake, as the connector's.
    CTPBase(Kind kind, IAcceptorConnectorSink* connectorSink, IAcceptorConnectorId* connector,
            std::string connectionId);

    /// Fails only when the handshake can't go on. A lower transport that fails says so itself.
    virtual int SendConnReq() = 0;
    virtual int SendPdu(CDataPackage&& pdu) = 0;
    virtual int SendDisconn(int reason) = 0;
    virtual void SendRTT();
    virtual bool HasPendingData() const { return false; }

    template <class Message>
    int Send(const Message& message) {
        CDataPackage pdu;
        const int result = encodeMessage(message, pdu);
        return result == RESULT_OK ? SendPdu(std::move(pdu)) : result;
    }

    /// Whether a message has a place in this connection now.
    virtual bool Expects(TPPduType type) const;
    /// Takes a whole message that was expected.
    void ReadPdu(std::string_view bytes);
    virtual void HandlePdu(TPPduType type, CDataPackage& pdu);
    virtual void OnRecvConnResp();
    virtual void OnRecvDisconn(int reason) = 0;
    virtual void OnLossReport(uint32_t rtt, uint32_t peerReceived) = 0;
    virtual void OnSilence() { Lose(RESULT_CONNECT_FAILED); }
    virtual void OnClosed() {}
    void OnTimer(CTimerWrapper* timer) override;
    void OnReferenceDestroy() override;

    /// Ends the connection and tells whoever waits for it or uses it.
    void Lose(int reason, int connectResult = RESULT_CONNECT_FAILED);
    void Deliver(CDataPackage& message);
    void LogProtocolError(std::string_view pdu);
    static uint8_t LossPercent(uint32_t sent, uint32_t received);

    struct Totals { // in bytes; they wrap
        uint32_t sent = 0;
        uint32_t received = 0;
    };

    std::string multicastId_; // stays the same once the connection is made
    CSmartPointerT<ITransport> lower_;
    std::atomic<int> status_{Closed};
    std::atomic<std::chrono::seconds> keepaliveInterval_{10s};
    CTimeValueWrapper lastSendTime_{};
    CTimeValueWrapper lastReceived_{};
    std::atomic<uint32_t> roundTrip_{50}; // ms

    uint32_t bytesReceived_ = 0;
    uint32_t bytesSent_ = 0;
    Totals counted_; // what we had sent and the peer received when loss was last counted
    std::atomic<bool> statistics_{false};
    std::atomic<uint8_t> lossRate_{0}; // percent
    std::atomic<uint8_t> intervalLossRate_{0};

private:
    int Close(int reason);
    void TellConnector(int result);
    void StartTimer() { timer_.Schedule(this, keepaliveInterval_.load()); }
    void SendProbe(CTimeValueWrapper now);
    void SendKeepAlive();
    void SendRTT2();
    void Report(CTimeValueWrapper now);
    void OnRecvConnReq(CDataPackage& pdu);
    void OnRecvRTT(CDataPackage& pdu);
    void OnRecvRTT2(CDataPackage& pdu);

    const Kind kind_;
    IAcceptorConnectorSink* connectorSink_; // none once it was told
    IAcceptorConnectorId* const connector_;
    bool accepting_ = false;
    bool handshakeCancelled_ = false;
    bool wasConnected_ = false;
    ITransportSink* sink_ = nullptr;
    CTimerWrapper timer_;
    Totals reported_;
    CTimeValueWrapper nextReport_;
};
