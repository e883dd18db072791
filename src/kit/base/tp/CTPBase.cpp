/*
 * Runs a connection on top of a lower transport: handshake, data, keepalives and the measuring of
 * round trip and loss. The connecting side sends its request in OnConnectIndication, the accepting
 * side waits for one after Accept, and both become open in OnRecvConnResp, which hands the
 * connection to the connector's sink. From then on the timer probes the peer, logs totals and
 * looks for silence. A failure goes through Lose, which closes first and then tells one sink at
 * most: the connector's while it still waits for a result, otherwise the user's.
 */
#include "kit/base/tp/CTPBase.h"

namespace {

constexpr auto silenceLimit = 120s;
constexpr auto reportInterval = 120s;
constexpr auto longestDelay = 500ms; // of a timer: each tick is late by another fraction
constexpr uint32_t steadyRTT = 20;   // ms: a smaller fall is ignored

} // namespace

CTPBase::CTPBase(Kind kind, IAcceptorConnectorSink* connectorSink, IAcceptorConnectorId* connector,
                 std::string connectionId)
    : multicastId_(std::move(connectionId)),
      kind_(kind),
      connectorSink_(connectorSink),
      connector_(connector),
      nextReport_(steadyNow() + reportInterval) {}

CTPBase::~CTPBase() {
    if (lower_) lower_->Disconnect(RESULT_OK);
}

// The connection goes on until the next timer pass, but its sink hears nothing more.
void CTPBase::OnReferenceDestroy() {
    sink_ = nullptr;
    CReferenceControlTimerDeleteT::OnReferenceDestroy();
}

int CTPBase::Open(ITransportSink* sink) {
    sink_ = sink;
    return RESULT_OK;
}

int CTPBase::Disconnect(int reason) {
    logInfo("CTPBase::Disconnect(), aReason = ", reason, "m_status =", status_.load(),
            " this=", this);
    // Who disconnects isn't told of it through OnDisconnect.
    sink_ = nullptr;
    // The peer must be told before Close, which disconnects the lower transport.
    if (lower_) SendDisconn(reason);
    return Close(reason);
}

void CTPBase::OnConnectIndication(int result, ITransport* transport, IAcceptorConnectorId*) {
    // The lower connect may still succeed after CancelHandShake; its transport is then closed, and
    // nobody hears of it.
    if (handshakeCancelled_) {
        if (transport) transport->Disconnect(RESULT_OK);
        return;
    }
    lower_ = transport;
    if (result == RESULT_OK) result = lower_->Open(this);
    logInfo(kind_.client, "::OnConnectIndication,aReason=", result, " this=", this);
    if (result == RESULT_OK && multicastId_.size() > 255)
        result = assertFailed("m_multicastId.size() <= 255", RESULT_INVALID_ARGUMENT);
    if (result == RESULT_OK) {
        status_ = Handshaking;
        result = SendConnReq();
    }
    if (result != RESULT_OK) Lose(result, result);
}

void CTPBase::Accept(ITransport* transport) {
    accepting_ = true;
    lower_ = transport;
    status_ = Handshaking;
    StartTimer(); // a peer that doesn't ask is dropped
    if (const int result = lower_->Open(this)) Lose(result, result);
}

void CTPBase::CancelHandShake() {
    logInfo(kind_.client, "::CancelHandShake, m_bConnectOnceMade=", wasConnected_, " this=", this);
    connectorSink_ = nullptr;
    // A connection that was once made goes on; only the connector's sink is dropped.
    if (wasConnected_) return;
    handshakeCancelled_ = true;
    Close(RESULT_OK);
}

void CTPBase::OnSend(ITransport*) {
    logInfo("CTPBase::OnSend, m_sink=", sink_, " this=", this);
    status_ = Opened;
    if (sink_) sink_->OnSend(this);
}

void CTPBase::OnDisconnect(int reason, ITransport*) {
    logInfo(kind_.client, "::OnDisconnect(), None Reconnection Disconnect, aReason=", reason,
            ", m_status=", status_.load(), " this=", this);
    // Close sets Closed before it disconnects the lower transport, so a call that comes back from
    // there doesn't report the loss a second time.
    if (status_ != Closed) Lose(reason);
}

// Answers whether a PDU fits the role and the state: requests are for the accepting side,
// responses for the connecting one, and data counts only while the connection is open. Types that
// aren't listed are refused.
bool CTPBase::Expects(TPPduType type) const {
    switch (type) {
        case TPPduType::ConnReq:
            return accepting_;
        case TPPduType::ConnResp:
            return !accepting_;
        case TPPduType::DisconnReq:
        case TPPduType::Keepalive:
        case TPPduType::RTT:
        case TPPduType::RTTAnswer:
        case TPPduType::RTT2:
        case TPPduType::RTT2Answer:
            return true;
        case TPPduType::ShortData:
        case TPPduType::Data:
            return status_ == Opened;
        default:
            return false;
    }
}

// The bytes must not be empty, as the first one is the type.
void CTPBase::ReadPdu(std::string_view bytes) {
    CDataPackage pdu = CDataPackage::View(bytes.data(), bytes.size());
    HandlePdu(static_cast<TPPduType>(bytes[0]), pdu);
}

void CTPBase::HandlePdu(TPPduType type, CDataPackage& pdu) {
    switch (type) {
        case TPPduType::ConnReq:
            return OnRecvConnReq(pdu);
        case TPPduType::ConnResp:
            return OnRecvConnResp();
        case TPPduType::DisconnReq: {
            CTPPduDisconnReq request;
            decodeMessage(request, pdu);
            return OnRecvDisconn(static_cast<int>(request.reason));
        }
        case TPPduType::RTT:
        case TPPduType::RTTAnswer:
            return OnRecvRTT(pdu);
        case TPPduType::RTT2:
        case TPPduType::RTT2Answer:
            return OnRecvRTT2(pdu);
        case TPPduType::ShortData:
        case TPPduType::Data:
            // The sink gets the payload without the header.
            pdu.Skip(tpHeaderLength(type));
            return Deliver(pdu);
        default:
            return; // a keepalive has done its work by arriving
    }
}

// Every request is answered: over UDP the answer to the one before may be lost.
void CTPBase::OnRecvConnReq(CDataPackage& pdu) {
    Send(CTPPduConnResp{});
    // A repeated request gets its answer above, but must not replace the id or announce the
    // connection again.
    if (wasConnected_) return;
    CTPPduConnReq request;
    decodeMessage(request, pdu);
    multicastId_ = std::move(request.id);
    // From here the accepting side opens just as the connecting side does on a response. The class
    // name picks this version even if a derived class overrides it.
    CTPBase::OnRecvConnResp();
}

void CTPBase::OnRecvConnResp() {
    logInfo(kind_.client, "::OnRecvConnResp,m_bHandShakeCancelled=", handshakeCancelled_,
            ", m_bConnRespRecved=", wasConnected_, " this=", this);
    if (handshakeCancelled_ || wasConnected_) return;
    // State and timer are set before the sink is told, because it may close the connection from
    // inside the call, and a timer started afterwards would run on a closed one.
    wasConnected_ = true;
    status_ = Opened;
    StartTimer();
    TellConnector(RESULT_OK);
}

void CTPBase::OnRecvRTT(CDataPackage& pdu) {
    CTPPduRTT message;
    decodeMessage(message, pdu);
    if (message.type == TPPduType::RTT) {
        Send(CTPPduRTT{.type = TPPduType::RTTAnswer, .timestamp = message.timestamp});
        return;
    }
    // The peer returns our own timestamp, so the two clocks needn't agree. Unsigned arithmetic
    // survives the wrap of the counter: sent at 0xFFFFFFF6 and back at 0x0000000A makes 20 ms.
    const uint32_t rtt = GetTickCount() - message.timestamp;
    const uint32_t current = roundTrip_;
    // With 100 ms stored, 85 is ignored, while 75 and any rise, even to 101, are taken.
    if (rtt <= current && current - rtt <= steadyRTT) return;
    roundTrip_ = rtt;
    logInfo("CTPBase::OnRecvRTT, dwCurrentRTT=", rtt, " this=", this);
}

void CTPBase::OnRecvRTT2(CDataPackage& pdu) {
    CTPPduRTT2 message;
    decodeMessage(message, pdu);
    if (message.type == TPPduType::RTT2Answer)
        return OnLossReport(GetTickCount() - message.timestamp, message.total);
    // The answer carries what has arrived here, which the asker can set against what it has sent.
    Send(CTPPduRTT2{TPPduType::RTT2Answer, message.timestamp, bytesReceived_});
}

uint8_t CTPBase::LossPercent(uint32_t sent, uint32_t received) {
    // Also covers nothing sent, which would divide by zero, and more received than sent, where the
    // unsigned difference would wrap. 200 sent and 150 received make 25; fractions are cut off, so
    // 1 lost of 300 makes 0.
    if (sent <= received) return 0;
    return static_cast<uint8_t>(static_cast<float>(sent - received) / static_cast<float>(sent) *
                                100);
}

void CTPBase::OnTimer(CTimerWrapper*) {
    // A handshake that isn't finished by the first tick has timed out.
    if (status_ != Opened) return Lose(RESULT_CONNECT_TIMEOUT, RESULT_CONNECT_TIMEOUT);

    const CTimeValueWrapper now = steadyNow();
    SendProbe(now);
    Report(now);
    if (now - lastReceived_ >= silenceLimit) {
        logInfo(kind_.client,
                "::OnTimer(), dwCurrent - m_dwLastRecvTime = ", (now - lastReceived_) / 1ms,
                " this=", this);
        OnSilence();
    }
}

void CTPBase::SendProbe(CTimeValueWrapper now) {
    // With statistics on, bytes sent since the last count are reason enough to ask for the peer's
    // total. Otherwise only an idle connection is probed, and slightly early: with an interval of
    // 10 s, a tick 9.6 s after the last send probes already, since 9.6 s and 0.5 s exceed it,
    // rather than leaving it to the next tick.
    if (statistics_ && bytesSent_ != counted_.sent) return SendRTT2();
    // A probe must not wait behind data: it would measure our own queue.
    if (now + longestDelay < lastSendTime_ + keepaliveInterval_.load() || HasPendingData()) return;
    // Either message shows the peer that this side is alive; the RTT probe measures the round trip
    // as well.
    if (statistics_) SendRTT();
    else SendKeepAlive();
}

void CTPBase::SendKeepAlive() {
    logInfo("CTPBase::SendKeepAlive, m_status=", status_.load(), ", m_sendData=", HasPendingData(),
            " this=", this);
    Send(CTPPduKeepalive{});
}

void CTPBase::SendRTT() { Send(CTPPduRTT{.timestamp = GetTickCount()}); }

void CTPBase::SendRTT2() { Send(CTPPduRTT2{.timestamp = GetTickCount(), .total = bytesSent_}); }

void CTPBase::Report(CTimeValueWrapper now) {
    if (now <= nextReport_) return;
    logInfo(kind_.client, "::OnTimer(),send=", bytesSent_ - reported_.sent,
            ", recv=", bytesReceived_ - reported_.received, ", total send=", bytesSent_,
            ", total recv=", bytesReceived_, ", cur=", now / 1ms,
            ", last send=", lastSendTime_ / 1ms, ", last recvtime=", lastReceived_ / 1ms,
            " this=", this);
    // Keeps the totals of this report, so that the next one can log the difference.
    reported_ = {bytesSent_, bytesReceived_};
    nextReport_ = now + reportInterval;
}

// The connector's sink gets connectResult, the user's sink gets reason. The user's sink is taken
// out before Close, so nothing that happens while closing reaches it, and whichever sink is told
// finds the connection closed.
void CTPBase::Lose(int reason, int connectResult) {
    ITransportSink* const sink = std::exchange(sink_, nullptr);
    Close(reason);
    if (connectorSink_) TellConnector(connectResult);
    else if (sink) sink->OnDisconnect(reason, this);
}

int CTPBase::Close(int reason) {
    status_ = Closed;
    timer_.Cancel();
    OnClosed();
    // There is no lower transport when the connect below failed or was cancelled before it ended.
    return lower_ ? lower_->Disconnect(reason) : RESULT_OK;
}

void CTPBase::TellConnector(int result) {
    // Emptied before the call, so a connector hears one result. From then on Lose turns to the
    // user's sink.
    IAcceptorConnectorSink* const sink = std::exchange(connectorSink_, nullptr);
    if (sink) sink->OnConnectIndication(result, result == RESULT_OK ? this : nullptr, connector_);
}

void CTPBase::Deliver(CDataPackage& message) {
    if (sink_) return sink_->OnReceive(message, this);
    logWarn(kind_.reader,
            "::OnReceive, can't get the sink,discard data, len =", message.GetPackageLength(),
            " this=", this);
}

void CTPBase::LogProtocolError(std::string_view pdu) {
    // Without a length the type itself is unknown and only that is logged. With one, the PDU came
    // at the wrong time or to the wrong side, so status and peer are logged too. Needs at least
    // one byte and a lower transport.
    const auto length = tpPduLength(pdu);
    const int type = static_cast<uint8_t>(pdu[0]);
    if (!length) {
        logError("CTPBase::OnReceive, invalid pdu type=", type, " this=", this);
        return;
    }
    CNetAddress peer;
    lower_->GetOption(TP_OPT_TRANSPORT_PEER_ADDR, &peer);
    logError(kind_.reader, "::OnReceive(), Invalid PDU type, byType=", type,
             " status=", status_.load(), " dwDataLen=", *length, " peer addr=", peer.ToString(),
             " this=", this);
}

int CTPBase::SetOption(uint32_t option, void* argument) {
    if (!argument) return assertFailed("inArg", RESULT_INVALID_ARGUMENT);
    // Even the options that are kept here can't be set before there is a lower transport.
    if (!lower_) return RESULT_WRONG_STATE;
    switch (option) {
        case TP_OPT_BIND_THREAD:
            if (status_ == Opened) return lower_->SetOption(option, argument);
            logWarn("CTPBase::SetOption, status is not OK! status=", status_.load(),
                    " this=", this);
            return RESULT_NOT_INITIALIZED;
        case TP_OPT_KEEPALIVE_INTERVAL:
            // With an interval of zero the connection would count as idle at every tick.
            if (*static_cast<uint16_t*>(argument) == 0) return RESULT_INVALID_ARGUMENT;
            keepaliveInterval_ = std::chrono::seconds(*static_cast<uint16_t*>(argument));
            logInfo("CTPBase::SetOption, new keepalive interval=", keepaliveInterval_.load() / 1s,
                    " this=", this);
            // Only a handshake needs the timer restarted; an open connection reads the new
            // interval at its next tick, in SendProbe.
            if (status_ == Handshaking) StartTimer();
            return RESULT_OK;
        case TP_OPT_LOST_RATE_ENABLE:
            statistics_ = *static_cast<uint8_t*>(argument) != 0;
            return RESULT_OK;
        case 1018:
        case 1021:
            return RESULT_OK; // limits of bandwidth, which nothing here has
        default:
            return lower_->SetOption(option, argument);
    }
}

// The argument must point to the type that the option writes: uint16_t for the keepalive interval,
// std::string for the multicast id, uint32_t for the other values answered here.
int CTPBase::GetOption(uint32_t option, void* argument) {
    if (!argument) return assertFailed("outArg", RESULT_INVALID_ARGUMENT);
    const auto answer = [argument](uint32_t value) {
        *static_cast<uint32_t*>(argument) = value;
        return RESULT_OK;
    };
    switch (option) {
        case TP_OPT_TRANSPORT_TYPE:
            return answer(kind_.type);
        case TP_OPT_KEEPALIVE_INTERVAL:
            *static_cast<uint16_t*>(argument) = keepaliveInterval_.load() / 1s;
            return RESULT_OK;
        case 1016:
        case 1019:
        case 1020:
            return answer(0);
        case TP_OPT_MULTICAST_ID:
            *static_cast<std::string*>(argument) = multicastId_;
            return RESULT_OK;
        case TP_OPT_CURRENT_RTT:
            return answer(roundTrip_);
        case 1025:
            return RESULT_NOT_SUPPORTED;
        case TP_OPT_LOST_RATE:
            // Loss rates are answered only while statistics are on, so a caller can tell no loss
            // from not measured.
            return statistics_ ? answer(lossRate_) : RESULT_NOT_INITIALIZED;
        case TP_OPT_LOST_RATE_INTERVAL:
            return statistics_ ? answer(intervalLossRate_) : RESULT_NOT_INITIALIZED;
        default:
            // Only options that are passed down need the lower transport; the ones above are
            // answered without it.
            return lower_ ? lower_->GetOption(option, argument) : RESULT_WRONG_STATE;
    }
}
