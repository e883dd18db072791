#include "kit/conference/net/CArmNet.h"

#include "kit/conference/net/CArmTransport.h"
#include "kit/conference/net/CFakeSvr.h"

namespace {

bool isLoopBack(const CNetAddress& address) { return address.GetHostText() == "127.0.0.1"; }

SendFlags withCommandKind(SendFlags flags) {
    return SendFlags(static_cast<uint16_t>(flags) & 0xFF00) | SendFlags::Command;
}

bool isMedia(SendFlags flags) {
    if (isVoice(flags)) return !hasAny(flags, SendFlags::Exempt);
    const SendFlags kind = kindOf(flags);
    return isVideo(kind) || (kind > SendFlags::VideoFormat && kind <= SendFlags::QueuedMedia);
}

} // namespace

CArmNet::CArmNet(std::string confId, IArmNetSink* sink, bool longVoiceLimit)
    : confId_(std::move(confId)), sink_(sink), longVoiceLimit_(longVoiceLimit) {}

CArmNet::~CArmNet() {
    Close();
    logInfo("CNet::~CNet this=", this);
}

int CArmNet::CreateCmdTransport(const CNetAddress& server, const std::string& otherAddress) {
    logInfo("CNet::CreateCmdTransport, addr=", server.ToString(), " this=", this);
    if (command_) return assertFailed("!m_cmd_transport.Get()", RESULT_NOT_INITIALIZED);
    fakeServer_ = isLoopBack(server);
    return Create(true, server, otherAddress);
}

int CArmNet::CreateDataTransport(const CNetAddress& server, const std::string& otherAddress) {
    logInfo("CNet::CreateDataTransport,strOtherAddress=", otherAddress, " this=", this);
    if (data_) return assertFailed("!m_data_transport.Get()", RESULT_NOT_INITIALIZED);
    return Create(false, server, otherAddress);
}

int CArmNet::Create(bool command, const CNetAddress& server, const std::string& otherAddress) {
    auto& transport = command ? command_ : data_;
    if (isLoopBack(server)) {
        transport = makeCounted<CFakeSvr>(*this, command);
    } else {
        transport = makeCounted<CArmTransport>(*this, command, longVoiceLimit_);
    }
    const int result = transport->Connect(server, otherAddress);
    if (result != RESULT_OK) Drop(command);
    return result;
}

void CArmNet::Drop(bool command) {
    auto& own = command ? command_ : data_;
    if (const auto transport = std::exchange(own, nullptr)) transport->Close();
}

void CArmNet::Close() {
    sink_ = nullptr;
    Drop(true);
    Drop(false);
}

int CArmNet::SendData(CDataPackage& package, SendFlags flags) {
    if (flags == commandOnData)
        return data_ ? data_->SendData(package, SendFlags::Command) : RESULT_NOT_INITIALIZED;
    if (mediaOnData_)
        return isMedia(flags) ? SendOnData(package, flags) : SendOnCommand(package, flags);
    if (isVoice(flags))
        return voiceOnCommand_ ? SendOnCommand(package, SendFlags::Command)
                               : SendOnData(package, flags);
    if (kindOf(flags) == SendFlags::Command) return SendOnCommand(package, flags);
    if (isForced(flags)) return SendOnCommand(package, withCommandKind(flags));

    // While voice is held up, nothing else may take its bandwidth.
    if (data_ && data_->IsWritable()) return SendOnCommand(package, flags);
    logInfo("CArmNet::SendData, can't send data for data transport in wrong status this=", this);
    return RESULT_NOT_INITIALIZED;
}

int CArmNet::SendOnCommand(CDataPackage& package, SendFlags flags) {
    return command_ ? command_->SendData(package, flags) : RESULT_NOT_INITIALIZED;
}

int CArmNet::SendOnData(CDataPackage& package, SendFlags flags) {
    if (data_) return data_->SendData(package, flags);
    if (!isForced(flags)) return RESULT_FAILURE;
    pending_.push_back({package.DuplicatePackage(), flags});
    return RESULT_OK;
}

// All pending packages are forced, so the transport queues those that it can't send.
void CArmNet::FlushPending() {
    if (!data_) return;
    for (Pending& pending : std::exchange(pending_, {}))
        std::ignore = data_->SendData(pending.package, pending.flags);
}

void CArmNet::ClearSaved() {
    for (IArmTransport* transport : {command_.get(), data_.get()})
        if (transport) transport->ClearSaved();
}

void CArmNet::SetSpeakerCount(uint32_t count) {
    for (IArmTransport* transport : {command_.get(), data_.get()})
        if (transport) transport->SetVoiceUnlimited(count < 2);
}

int CArmNet::SetBW(uint32_t bandwidth, bool command) {
    if (mediaOnData_) return RESULT_OK;
    const auto& transport = command ? command_ : data_;
    return transport ? transport->SetBW(bandwidth) : RESULT_NOT_INITIALIZED;
}

uint32_t CArmNet::TakeSentBytes() {
    return (command_ ? command_->TakeSentBytes() : 0) + (data_ ? data_->TakeSentBytes() : 0);
}

void CArmNet::OnTransportReady(int result, bool command, bool udp) {
    if (!sink_) return;
    (command ? commandIsUdp_ : dataIsUdp_) = udp;
    if (result != RESULT_OK) {
        Drop(command);
    } else if (!command && !udp) {
        mediaOnData_ = false;
    }
    logInfo("CNet::OnTransportReady, nResult=", result, ",bCmd=", command, ",bUDP=", udp,
            ",m_bAVInSingleTansport=", mediaOnData_, " this=", this);

    const CSmartPointerT self(this);
    sink_->OnTransportReady(result, command);
    if (!command && result == RESULT_OK) FlushPending();
}

void CArmNet::OnTransportOver(int reason, bool command) {
    logInfo("CNet::OnTransportOver, bCmd=", command, ", nReason=", reason, " this=", this);
    if (command) Drop(true);
    Drop(false);
    if (sink_) sink_->OnTransportOver(reason, command);
}

void CArmNet::OnReceive(CDataPackage& package, bool command) {
    if (sink_) sink_->OnReceive(package, command);
}

void CArmNet::OnSend(bool command) {
    const CSmartPointerT self(this);
    if (sink_) sink_->OnSend(command);
    // While the data transport is blocked, data for the command transport is refused as well.
    if (sink_ && !command && !voiceOnCommand_) sink_->OnSend(true);
}
