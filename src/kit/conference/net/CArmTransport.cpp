#include "kit/conference/net/CArmTransport.h"

#include "kit/base/tp/CDetectionConnector.h"
#include "kit/base/tp/CTPMgr.h"
#include "kit/conference/net/CArmNet.h"
#include "kit/conference/net/Connections.h"

namespace {

constexpr uint32_t optionBandwidth = 1018;
constexpr uint32_t optionSendBuffer = 1021;

// Modes of SendDataByUDP.
constexpr uint32_t untilTimeLimit = 2;
constexpr uint32_t untilDelivered = 3;

} // namespace

CArmTransport::CArmTransport(CArmNet& owner, bool command, bool longVoiceLimit)
    : owner_(owner), command_(command), voiceLimit_(longVoiceLimit ? 5000 : 750) {}

CArmTransport::~CArmTransport() {
    logInfo("CTransport::~CTransport, m_bCmd=", command_, " this=", this);
    Close();
}

int CArmTransport::Connect(const CNetAddress& server, const std::string& otherAddress) {
    const int type = connectionTypeFor(server);
    if (otherAddress.empty()) {
        const int result = CTPMgr::Instance().CreateThreadProxyConnector(type, connector_);
        if (result == RESULT_OK)
            return connector_->AsyncConnect(this, server, {}, owner_.GetConfId());
        logWarn("CArmTransport::Connect, CAN'T connect this=", this);
        return result;
    }

    CSmartPointerT<CDetectionConnector> routes;
    CNetAddress other;
    int result = CTPMgr::Instance().CreateDetectionConnector(routes);
    if (result == RESULT_OK) result = other.Set(otherAddress);
    if (result == RESULT_OK) result = routes->AddConnection(CONNECTION_TP_UDP, other);
    if (result == RESULT_OK) result = routes->AddConnection(type, server);
    if (result != RESULT_OK) return result;
    connector_ = routes;
    return routes->StartConnect(this, 5s, owner_.GetConfId());
}

void CArmTransport::Close() {
    writable_ = false;
    hangUp(connector_, transport_);
}

void CArmTransport::OnConnectIndication(int result, ITransport* transport, IAcceptorConnectorId*) {
    if (result == RESULT_OK) result = transport->Open(this);
    if (result == RESULT_OK) {
        transport_ = transport;
        writable_ = true;
        Configure();
    }
    owner_.OnTransportReady(result, command_, udp_);
}

void CArmTransport::Configure() {
    uint32_t type = 0;
    udp_ = transport_->GetOption(TP_OPT_TRANSPORT_TYPE, &type) == RESULT_OK &&
           !(type & CONNECTION_TP_TCP);
    if (udp_) {
        tune<uint16_t>(*transport_, TP_OPT_CHANNEL_MAX_WAIT, 750);
        tune<uint8_t>(*transport_, TP_OPT_CHANNEL_ORDERED, 1);
        logInfo("CArmTransport::OnConnectIndication, udp transport this=", this);
    } else {
        tune<int32_t>(*transport_, TP_OPT_TRANSPORT_TCP_NODELAY, 1);
    }
    if (command_) return;
    tune<int32_t>(*transport_, TP_OPT_TRANSPORT_TOS, 1);
    tune<int32_t>(*transport_, optionSendBuffer, 5120);
}

int CArmTransport::SendData(CDataPackage& package, SendFlags flags) {
    if (!transport_) return RESULT_NOT_INITIALIZED;
    const bool command = kindOf(flags) == SendFlags::Command;
    const bool voice = isVoice(flags);
    const bool asCommand = command || isForced(flags);
    const bool asVoice = voice || kindOf(flags) == SendFlags::QueuedMedia;
    if (!writable_ && !asCommand && !asVoice) return RESULT_NOT_INITIALIZED;

    int result = Flush(!command);
    if (result == RESULT_OK || (voice && udp_)) {
        result = Send(package, voice && !isForced(flags));
        if (result == RESULT_OK) return RESULT_OK;
        logInfo("CTransport::SendData can't send, rv=", result, ", bCmd=", command_,
                ", nFlag=", kindOf(flags), ", bForce=", isForced(flags),
                ", cmd save num=", commands_.size(), ",voip save num=", voice_.size(),
                ", package len=", package.GetPackageLength(), " this=", this);
        blockedSince_ = steadyNow();
    }

    if (asCommand) {
        commands_.push_back(package.DuplicatePackage());
        return RESULT_OK;
    }
    return asVoice ? SaveVoiPPackage(package) : result;
}

int CArmTransport::Send(CDataPackage& package, bool mayBeLost) {
    const uint32_t length = package.GetPackageLength();
    int result = RESULT_OK;
    if (!udp_) {
        result = transport_->SendData(package);
    } else if (mayBeLost && !voiceUnlimited_) {
        result = transport_->SendDataByUDP(package, untilTimeLimit, voiceLimit_, 1);
    } else {
        result = transport_->SendDataByUDP(package, untilDelivered, 0xFFFFFFFF, 0);
    }
    if (result == RESULT_OK) {
        sentBytes_ += length;
    } else {
        writable_ = false;
    }
    return result;
}

int CArmTransport::Flush(bool voiceToo) {
    const int result = FlushQueue(commands_, false);
    return result == RESULT_OK && voiceToo ? FlushQueue(voice_, true) : result;
}

int CArmTransport::FlushQueue(std::deque<CDataPackage>& queue, bool mayBeLost) {
    for (; !queue.empty(); queue.pop_front()) {
        if (const int result = Send(queue.front(), mayBeLost); result != RESULT_OK) {
            logInfo("CTransport::SendCmd,still have cmd num=", commands_.size(),
                    ", voip=", voice_.size(), " this=", this);
            return result;
        }
    }
    return RESULT_OK;
}

// Drops voice from a full queue. The gaps are spread over the queue: many short ones are heard less
// than one long one.
int CArmTransport::SaveVoiPPackage(const CDataPackage& package) {
    const bool full = voice_.size() >= 30;
    if (full && dropIndex_ < voice_.size()) {
        voice_.erase(voice_.begin() + static_cast<ptrdiff_t>(dropIndex_));
        dropIndex_ = dropIndex_ >= 150 ? 0 : dropIndex_ + 10;
        ++discardedVoice_;
        logInfo("CTransport::SaveVoiPPackage, discard voip,  m_nDiscardVoIPNum=", discardedVoice_,
                ",m_nDropIndex=", dropIndex_, " this=", this);
    }
    voice_.push_back(package.DuplicatePackage());
    return full ? RESULT_NOT_SUPPORTED : RESULT_OK;
}

bool CArmTransport::HasQueued(bool commands) const {
    return !(commands ? commands_ : voice_).empty();
}

void CArmTransport::ClearSaved() {
    commands_.clear();
    voice_.clear();
}

int CArmTransport::QueryOption(bool second, uint32_t& value) {
    return transport_ ? transport_->GetOption(second ? 1020 : 1019, &value)
                      : RESULT_NOT_INITIALIZED;
}

int CArmTransport::SetBW(uint32_t bandwidth) {
    logInfo("CTransport::SetBW, dwBW=", bandwidth, ", bCmd=", command_, " this=", this);
    return transport_ ? transport_->SetOption(optionBandwidth, &bandwidth) : RESULT_NOT_INITIALIZED;
}

uint32_t CArmTransport::GetRtt() {
    uint32_t rtt = 0;
    return transport_ && transport_->GetOption(TP_OPT_CURRENT_RTT, &rtt) == RESULT_OK ? rtt : 0;
}

void CArmTransport::OnReceive(CDataPackage& package, ITransport*) {
    owner_.OnReceive(package, command_);
}

void CArmTransport::OnSend(ITransport*) {
    if (writable_) return;
    logInfo("CTransport::OnSend, time=", (steadyNow() - blockedSince_) / 1ms, ", bCmd=", command_,
            " SAVE cmd=", commands_.size(), ",save voip=", voice_.size(), " this=", this);
    writable_ = Flush(true) == RESULT_OK;
    if (writable_) owner_.OnSend(command_);
    else blockedSince_ = steadyNow();
}

void CArmTransport::OnDisconnect(int reason, ITransport*) {
    writable_ = false;
    transport_ = nullptr;
    owner_.OnTransportOver(reason, command_);
}
