/*
 * Runs TP over a byte stream, which keeps no message borders and may refuse bytes for a while.
 * What goes out waits in one pending package until the lower transport takes it: the connection's
 * own messages are appended there, while a caller's message is accepted only when nothing older is
 * left. What comes in is cut into messages by their announced lengths, and one that is incomplete
 * is collected until its end arrives.
 */
#include "kit/base/tp/CTcpTPClient.h"

#include "kit/base/thread/CThreadManager.h"

// A peer that asks and asks, but never reads, must not fill the memory with answers.
static constexpr int mostUnsentPdus = 1000;

int CTcpTPClient::SendConnReq() {
    // The cast matters where char is signed: a first byte of 0x80 or more would otherwise be
    // negative and be refused.
    if (!multicastId_.empty() && static_cast<uint8_t>(multicastId_[0]) < 0x20)
        return assertFailed("m_multicastId.at(0)>=0x20", RESULT_INVALID_ARGUMENT);
    requestTime_ = steadyNow();
    Send(CTPPduConnReq{.id = multicastId_});
    return RESULT_OK;
}

void CTcpTPClient::OnRecvConnResp() {
    CThreadWrapper* const thread = CThreadManager::GetCurrentThread();
    if (!thread || thread->GetType() != ThreadType::Network) {
        logWarn("CTcpTPClient::OnRecvConnResp, get conn resp in non-network thread this=", this);
        // The counted pointer keeps the client alive until the posted call has run.
        CThreadManager::Instance()->GetDefaultNetworkThread()->GetMsgQueue()->Post(
            [self = CSmartPointerT(this)] { self->OnRecvConnResp(); });
        return;
    }
    roundTrip_ = (steadyNow() - requestTime_) / 1ms;
    logInfo("CTcpTPClient::OnRecvConnResp, m_dwCurrentRTT=", roundTrip_.load(), " this=", this);
    CTPBase::OnRecvConnResp();
}

void CTcpTPClient::OnRecvDisconn(int reason) {
    logInfo("CTcpTPClient::OnRecvDisconn(), Normal disconnect, aReason = ", reason, " this=", this);
    Lose(reason);
}

int CTcpTPClient::SendData(CDataPackage& package) {
    if (status_ != Opened) return RESULT_WRONG_STATE;
    if (package.GetPackageLength() == 0) return RESULT_OK;
    // Older bytes must leave first. If they can't, the package is still untouched and the caller
    // can offer it again.
    if (const int result = SendData_i(); result != RESULT_OK) return result;

    sendData_ = makeDataPdu(std::move(package));
    // The result is ignored because the message is already accepted. After an error the caller
    // would send it twice.
    SendData_i();
    return RESULT_OK;
}

int CTcpTPClient::SendPdu(CDataPackage&& pdu) {
    if (unsentPdus_ == mostUnsentPdus) return RESULT_NO_ROOM;
    ++unsentPdus_;
    sendData_.Append(std::move(pdu));
    // An error from here doesn't mean the message was dropped: it stays pending and goes out with
    // a later attempt.
    return SendData_i();
}

int CTcpTPClient::SendData_i() {
    const uint32_t length = sendData_.GetPackageLength();
    if (length == 0) return RESULT_OK;
    const int result = lower_->SendData(sendData_);
    if (result == RESULT_OK) {
        sendData_ = {};
        unsentPdus_ = 0;
    } else {
        logInfo("CTPBase::SendData_i,send error, rv=", result, " this=", this);
        // The bytes may be the caller's, who doesn't keep them for us.
        sendData_ = sendData_.DuplicatePackage();
    }
    // Counts just what was taken: if 600 of 1000 bytes are left after an error, 400 are added.
    bytesSent_ += length - sendData_.GetPackageLength();
    lastSendTime_ = steadyNow();
    return result;
}

void CTcpTPClient::OnSend(ITransport* transport) {
    // Comes before the base class, since SendData refuses new messages while older bytes are
    // stuck.
    SendData_i();
    CTPBase::OnSend(transport);
}

int CTcpTPClient::SendDisconn(int reason) {
    if (status_ != Opened) return RESULT_NOT_INITIALIZED;
    return Send(CTPPduDisconnReq{.reason = static_cast<uint32_t>(reason)});
}

void CTcpTPClient::OnReceive(CDataPackage& package, ITransport*) {
    lastReceived_ = steadyNow();
    bytesReceived_ += package.GetPackageLength();
    package.VisitUnread([this](std::string_view piece) { ReadPdus(piece); });
}

void CTcpTPClient::ReadPdus(std::string_view bytes) {
    while (!bytes.empty() && status_ != Closed) {
        const auto length = LengthOfPdu(cutPdu_.empty() ? bytes : cutPdu_);
        // LengthOfPdu has already ended the connection in this case.
        if (!length) return;
        if (cutPdu_.empty() && *length <= bytes.size()) {
            ReadPdu(bytes.substr(0, *length));
            bytes.remove_prefix(*length);
            continue;
        }
        // Takes only what the cut message still lacks. With 30 of 100 bytes kept and 90 arriving,
        // 70 complete it and 20 start the next message.
        const std::string_view more = bytes.substr(0, *length - cutPdu_.size());
        cutPdu_ += more;
        bytes.remove_prefix(more.size());
        // The length is worked out again, because the added bytes may have completed the header.
        // The kept bytes are emptied before the message is handled.
        if (tpPduLength(cutPdu_) == cutPdu_.size()) ReadPdu(std::exchange(cutPdu_, {}));
    }
    // Checks the kept start at once, so a message that has no place here ends the connection
    // without waiting for more bytes.
    if (!cutPdu_.empty() && status_ != Closed && LengthOfPdu(cutPdu_)) LogCutHeader();
}

void CTcpTPClient::LogCutHeader() const {
    const auto type = static_cast<TPPduType>(cutPdu_[0]);
    const uint32_t header = tpHeaderLength(type);
    if (isPlainData(type) && cutPdu_.size() <= header)
        logInfo("CTPBase::OnReceive, half PDU header, rec len =", cutPdu_.size() - 1,
                ",m_recvPduLen=", header, " this=", this);
}

std::optional<uint64_t> CTcpTPClient::LengthOfPdu(std::string_view start) {
    const auto length = tpPduLength(start);
    const auto type = static_cast<TPPduType>(start[0]);
    // The limit applies before the body is collected, which bounds how far the kept bytes can
    // grow.
    if (length && Expects(type) && *length <= tpHeaderLength(type) + messageLimit) return length;
    LogProtocolError(start);
    Lose(RESULT_WRONG_STATE);
    return std::nullopt;
}

// One of the two unsigned differences wraps to a huge number, so the smaller is the distance: 120
// against 100 gives 20. At 200 against 100 the rates stay as they are.
void CTcpTPClient::OnLossReport(uint32_t rtt, uint32_t peerReceived) {
    // An answer that was long under way tells of another moment than the one it is compared with.
    if (std::min(rtt - roundTrip_, roundTrip_ - rtt) <= 50) {
        lossRate_ = LossPercent(bytesSent_, peerReceived);
        intervalLossRate_ =
            LossPercent(bytesSent_ - counted_.sent, peerReceived - counted_.received);
    }
    // Moves on even when the rates were left alone, so the next interval starts from this report.
    counted_ = {bytesSent_, peerReceived};
}
