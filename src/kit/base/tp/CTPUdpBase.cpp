/*
 * Carries TP messages in datagrams over the lower transport. Whether data goes plainly, reliably
 * or on a channel, it leaves through SendRaw, which counts the bytes that the loss figures rest
 * on. Reliable pieces are also kept in the send buffer, and channel messages in a ring from which
 * the peer can ask for them again. A received datagram is cut into messages, and each must fit the
 * state of the connection before it is decoded and passed to a receive buffer or to the base
 * class. Whatever doesn't fit ends the connection.
 */
#include "kit/base/tp/CTPUdpBase.h"

#include <algorithm>

namespace {

constexpr uint32_t modeReliable = 3;
constexpr uint16_t largestPackSize = 1450;
constexpr auto lossCountInterval = 60s;

std::atomic<int> s_udp_num{0};

/// Whether a message of this type carries data or speaks of it.
bool carriesData(TPPduType type) {
    // Expects admits these types only on an opened connection, and OnMalformed uses the same list
    // to decide whether the peer hears of an error.
    switch (type) {
        case TPPduType::ShortData:
        case TPPduType::Data:
        case TPPduType::RUDPData:
        case TPPduType::RUDPDataSplitFirst:
        case TPPduType::NACKList:
        case TPPduType::NACK:
        case TPPduType::RUDPChannelData:
        case TPPduType::RUDPChannelDataSplitFirst:
            return true;
        default:
            return false;
    }
}

} // namespace

CTPUdpBase::CTPUdpBase(const char* name, IAcceptorConnectorSink* connectorSink,
                       IAcceptorConnectorId* connector, std::string connectionId)
    : CTPBase({CONNECTION_TP_UDP, name, "CTPUdpBase"}, connectorSink, connector,
              std::move(connectionId)),
      nextLossCount_(steadyNow() + lossCountInterval) {
    // These two replace the base class's defaults, which are no statistics and 10 s.
    statistics_ = true;
    keepaliveInterval_ = 5s;
    logInfo("CTPUdpBase::CTPUdpBase,m_send_bufferrtt=", &sent_, ", m_recv_bufferrtt=", &unreliable_,
            ",m_send_buffer=", &sendBuffer_, ", m_recv_buffer=", &recvBuffer_,
            ",s_udp_num=", ++s_udp_num, " this=", this);
}

CTPUdpBase::~CTPUdpBase() {
    logInfo("CTPUdpBase::~CTPUdpBase,s_udp_num=", --s_udp_num, " this=", this);
}

int CTPUdpBase::SendData(CDataPackage& package) {
    const uint32_t length = package.GetPackageLength();
    if (length == 0) return RESULT_NOT_INITIALIZED;
    // The limit itself is already too long here: at the default of 1360 the longest plain message
    // has 1359 bytes.
    if (length >= maxPackSize_)
        return assertFailed("dwLen < m_nMaxPackSize", RESULT_INVALID_ARGUMENT);
    return SendPdu(makeDataPdu(std::move(package)));
}

int CTPUdpBase::SendDataByUDP(CDataPackage& package, uint32_t mode, uint32_t value,
                              uint8_t byChannelID) {
    // A value of 0 sends the data plainly whatever the mode, even mode 3.
    if (mode == 0 || value == 0) return SendData(package);
    if (mode == modeReliable) return SendReliable(package);
    // Channel 0 can't be used for data, because in a NACK it stands for the reliable stream.
    if (byChannelID == 0) return assertFailed("byChannelID > 0", RESULT_FAILURE);
    return SendOnChannel(package, byChannelID);
}

/// A message is refused only as a whole: a large one may take the buffer beyond its capacity.
int CTPUdpBase::SendReliable(CDataPackage& package) {
    if (status_ != Opened) return RESULT_NOT_INITIALIZED;
    if (sendBuffer_.IsFull()) {
        // Remembered so that OnRecvNACK calls the sink's OnSend once there is room again.
        blocked_ = true;
        return RESULT_NO_ROOM;
    }

    // Read once, because another thread may set the option meanwhile and all pieces must be cut by
    // the same limit.
    const uint16_t largest = maxPackSize_;
    const uint32_t total = package.GetPackageLength();
    CDataPackage piece = package.DuplicatePackage();
    package.Skip(total);
    // Disjoint leaves the first bytes in the piece and returns the rest. With a limit of 1360, a
    // message of 3000 bytes goes out as 1360, 1360 and 280, and the first piece announces the
    // 3000. An empty message still goes out as one empty piece and uses up a number.
    CDataPackage rest = piece.Disjoint(largest);
    SendPiece(std::move(piece), total > largest ? std::optional(total) : std::nullopt);
    while (rest.GetPackageLength() > 0) {
        piece = std::move(rest);
        rest = piece.Disjoint(largest);
        SendPiece(std::move(piece), std::nullopt);
    }
    return RESULT_OK;
}

/// The total comes with the first of several pieces.
void CTPUdpBase::SendPiece(CDataPackage&& piece, std::optional<uint32_t> total) {
    // The header must be built before the piece is moved away, as it takes the length from it. The
    // length fits 16 bits because the piece was cut to a 16-bit limit.
    const CTPPduRUDPData header{total ? TPPduType::RUDPDataSplitFirst : TPPduType::RUDPData,
                                reliableNumber_++, static_cast<uint16_t>(piece.GetPackageLength())};
    CDataPackage pdu = total ? makePdu(CTPPduRUDPDataSplitFirst{header, *total}, std::move(piece))
                             : makePdu(header, std::move(piece));
    // The result is ignored, since the piece goes into the send buffer either way. Sending comes
    // first because AddData takes the message over.
    SendRaw(pdu);
    sendBuffer_.AddData(std::move(pdu), header.number);
}

/// Too long a message is dropped like one that got lost: the sender would only offer it again.
int CTPUdpBase::SendOnChannel(const CDataPackage& package, uint8_t channel) {
    if (status_ != Opened) return RESULT_NOT_INITIALIZED;
    const uint32_t length = package.GetPackageLength();
    if (length > maxPackSize_) return assertFailed("dwLen <=m_nMaxPackSize", RESULT_OK);

    const uint32_t number = channelNumbers_[channel]++;
    // The ring has 512 places, so number 517 lands in place 5 and replaces number 5, which can't
    // be sent again after that.
    Sent& sent = sent_[number % sent_.size()];
    sent.number = number;
    sent.pdu = makePdu(
        CTPPduRUDPChannelData{{TPPduType::RUDPChannelData, number, uint16_t(length)}, channel},
        package.DuplicatePackage());
    SendRaw(sent.pdu);
    return RESULT_OK;
}

void CTPUdpBase::SendAgainOnChannel(const CTPPduNACK& nack) {
    for (const uint32_t number : nack.numbers) {
        Sent& sent = sent_[number % sent_.size()];
        // The place may hold a later message by now, so the number must match. The length rules
        // out a place that was never filled, whose number 0 would match a request for message 0.
        if (sent.number == number && sent.pdu.GetPackageLength() > 0) SendRaw(sent.pdu);
    }
}

int CTPUdpBase::SendRaw(CDataPackage& pdu) {
    if (status_ == Closed) return RESULT_NOT_INITIALIZED;
    // Counted before the outcome is known, so bytes the lower transport refuses show up as lost.
    bytesSent_ += pdu.GetPackageLength();
    // Sending moves the read position. Putting it back lets the caller store the message and send
    // it again whole.
    pdu.SaveReadPtr();
    const int result = lower_->SendData(pdu);
    pdu.RestoreReadPtr();
    return result;
}

int CTPUdpBase::SendDisconn(int reason) {
    logInfo("CTPUdpBase::SendDisconn,aReason=", reason, " this=", this);
    if (status_ == Closed) return RESULT_NOT_INITIALIZED;
    // The peer acknowledges no disconnect, so it is sent several times.
    for (int i = 0; i < 5; ++i) Send(CTPPduDisconnReq{.reason = static_cast<uint32_t>(reason)});
    // Only now, because SendRaw refuses everything once the status is Closed. A second call
    // therefore sends nothing.
    status_ = Closed;
    return RESULT_OK;
}

// Nothing was sent for a while, so nothing was lost.
void CTPUdpBase::SendRTT() {
    intervalLossRate_ = 0;
    CTPBase::SendRTT();
}

void CTPUdpBase::OnRecvDisconn(int reason) {
    logInfo("CTPUdpBase::OnRecvDisconn(), Normal disconnect, aReason = ", reason, " this=", this);
    Lose(reason);
}

void CTPUdpBase::OnClosed() {
    sendBuffer_.Clear();
    recvBuffer_.Clear();
    unreliable_.Clear();
    sent_ = {};
}

void CTPUdpBase::OnSilence() {
    // The peer must be told first: the base class then ends the connection, after which nothing
    // can be sent.
    SendDisconn(RESULT_TIMEOUT);
    CTPBase::OnSilence();
}

void CTPUdpBase::OnReceive(CDataPackage& package, ITransport*) {
    lastReceived_ = steadyNow();
    bytesReceived_ += package.GetPackageLength();
    // The views below point into this string, so it must outlive the loop.
    const std::string datagram = package.FlattenPackage();
    std::string_view rest = datagram;
    // Reading a message can end the connection, and what follows it in the datagram is then left
    // unread.
    while (!rest.empty() && status_ != Closed) {
        const auto length = tpPduLength(rest);
        // A message can't go on in the next datagram. If messages of 40 and 50 bytes leave 10
        // bytes that announce 30, the first two have been handled and the 10 are malformed.
        if (!length || *length > rest.size() || !Expects(static_cast<TPPduType>(rest[0])))
            return OnMalformed(rest);
        ReadPdu(rest.substr(0, *length));
        rest.remove_prefix(*length);
    }
}

void CTPUdpBase::OnMalformed(std::string_view pdu) {
    LogProtocolError(pdu);
    // The peer is told only where it can be seen to have meant data for this connection.
    const auto type = static_cast<TPPduType>(pdu[0]);
    if (isPlainData(type) || (carriesData(type) && pdu.size() >= tpHeaderLength(type)))
        OnProtocolError();
    else Lose(RESULT_WRONG_STATE);
}

void CTPUdpBase::OnProtocolError() {
    // The peer is given RESULT_OK as the reason, while our own side ends with RESULT_WRONG_STATE.
    SendDisconn(RESULT_OK);
    Lose(RESULT_WRONG_STATE);
}

bool CTPUdpBase::Expects(TPPduType type) const {
    return carriesData(type) ? status_ == Opened : CTPBase::Expects(type);
}

void CTPUdpBase::HandlePdu(TPPduType type, CDataPackage& pdu) {
    switch (type) {
        case TPPduType::RUDPData: {
            CTPPduRUDPData data;
            decodeMessage(data, pdu);
            // Without a total this is either a message of its own or a later piece of a split one,
            // as SendPiece marks both alike.
            return recvBuffer_.RecvData(data.number, pdu, std::nullopt);
        }
        case TPPduType::RUDPDataSplitFirst: {
            CTPPduRUDPDataSplitFirst data;
            decodeMessage(data, pdu);
            return recvBuffer_.RecvData(data.number, pdu, data.total);
        }
        case TPPduType::RUDPChannelData: {
            CTPPduRUDPChannelData data;
            decodeMessage(data, pdu);
            return unreliable_.RecvData(data.number, pdu);
        }
        case TPPduType::RUDPChannelDataSplitFirst: {
            CTPPduRUDPChannelDataSplitFirst data;
            decodeMessage(data, pdu);
            return unreliable_.RecvData(data.number, pdu);
        }
        case TPPduType::NACKList:
        case TPPduType::NACK:
            return OnRecvNACK(pdu);
        default:
            return CTPBase::HandlePdu(type, pdu);
    }
}

void CTPUdpBase::OnRecvNACK(CDataPackage& pdu) {
    CTPPduNACK nack;
    decodeMessage(nack, pdu);
    if (nack.channel != 0) return SendAgainOnChannel(nack);

    sendBuffer_.Ack(nack);
    if (!blocked_ || sendBuffer_.IsFull()) return;
    // Cleared before the call, because the sink may send from OnSend and be refused again, which
    // sets the flag anew.
    blocked_ = false;
    if (GetSink()) GetSink()->OnSend(this);
}

bool CTPUdpBase::DeliverNumbered(CDataPackage& message) {
    Deliver(message);
    // Read after delivery, which may itself have ended the connection.
    return status_ != Closed;
}

void CTPUdpBase::OnLossReport(uint32_t rtt, uint32_t peerReceived) {
    const CTimeValueWrapper now = steadyNow();
    // Reports that come within 60 s of the last count are dropped whole, so the round trip isn't
    // updated by them either.
    if (now < nextLossCount_) return;
    nextLossCount_ = now + lossCountInterval;
    const uint32_t before = roundTrip_.exchange(rtt);

    // Unsigned subtraction stays right when the totals wrap: from 4294967000 to 704 makes 1000.
    const uint32_t sent = bytesSent_ - counted_.sent;
    const uint32_t received = peerReceived - counted_.received;
    const uint8_t lossRate = LossPercent(bytesSent_, peerReceived);
    const uint8_t intervalLossRate = LossPercent(sent, received);
    // What few bytes lose says little.
    const bool isTelling = sent >= 40960 || intervalLossRate <= lossRate;
    lossRate_ = lossRate;
    // With 20000 bytes sent, an interval loss of 30 percent against 5 overall is replaced by 5.
    // With 50000 bytes sent the 30 stands, and so does a lower figure at any size.
    intervalLossRate_ = isTelling ? intervalLossRate : lossRate;
    counted_ = {bytesSent_, peerReceived};
    logInfo("CTPUdpBase::OnRecvRTT2, dwDiff=", std::max(rtt, before) - std::min(rtt, before),
            ", rtt time=", rtt, ", dwRecvTotal=", peerReceived, ", sendTotal=", bytesSent_,
            ", recvinterval=", received, ", send interval=", sent, ", lost rate=", lossRate,
            ", lost rate interval=", intervalLossRate_.load(), " this=", this);
}

int CTPUdpBase::SetOption(uint32_t option, void* argument) {
    if (!argument) return assertFailed("inArg", RESULT_INVALID_ARGUMENT);
    switch (option) {
        case TP_OPT_MAX_PACK_SIZE: {
            const uint16_t size = *static_cast<uint16_t*>(argument);
            // With a limit of 0 SendReliable would cut off empty pieces and never come to the end
            // of the rest.
            if (size == 0) return RESULT_INVALID_ARGUMENT;
            // A larger size is reduced without an error: 2000 becomes 1450.
            maxPackSize_ = std::min(size, largestPackSize);
            return RESULT_OK;
        }
        case TP_OPT_CHANNEL_MAX_WAIT:
            unreliable_.SetMaxWait(std::chrono::milliseconds(*static_cast<uint16_t*>(argument)));
            return RESULT_OK;
        case TP_OPT_CHANNEL_ORDERED:
            unreliable_.SetOrdered(*static_cast<uint8_t*>(argument) != 0);
            return RESULT_OK;
        default:
            return CTPBase::SetOption(option, argument);
    }
}

int CTPUdpBase::GetOption(uint32_t option, void* argument) {
    if (option != TP_OPT_TRANSPORT_SNDBUF || !argument) return CTPBase::GetOption(option, argument);
    *static_cast<uint32_t*>(argument) = sendBuffer_.GetLength();
    return RESULT_OK;
}
