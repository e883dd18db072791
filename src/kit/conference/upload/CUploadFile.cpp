/*
 * Carries one file to a node over a connection that it makes itself. After the connect it sends a
 * request, the answer to it starts the pieces, the last piece is followed by an end request, and
 * the answer to that decides between Finished and Failed. stage_ tells how far this has come, and
 * pending_ holds the one message that the transport didn't take; it must leave before another is
 * encoded. A lost connection leads back to the request after 5 seconds, while End is final.
 */
#include "kit/conference/upload/CUploadFile.h"

#include <algorithm>

#include "kit/base/files/CVMFileSimple.h"
#include "kit/base/files/Paths.h"
#include "kit/base/tp/CTPMgr.h"
#include "kit/conference/messages/UploadMessages.h"
#include "kit/conference/net/Connections.h"

namespace {

constexpr uint32_t pieceSize = 65536;
constexpr int piecesAtOnce = 5;
constexpr uint32_t urgentUpload = 0x8000;

// The nodes name their web address, and take uploads on port 443 of the same host.
std::string nodeAddress(const std::string& address) {
    constexpr std::string_view scheme = "http://";
    const size_t found = address.find(scheme);
    if (found == std::string::npos) return address;
    // Of "node1:8080/up" behind the scheme only node1 stays. With neither colon nor slash the
    // count given to substr exceeds what is left, and the whole rest is taken.
    const size_t host = found + scheme.size();
    return "tcp://" + address.substr(host, address.find_first_of(":/", host) - host) + ":443";
}

} // namespace

CUploadFile::CUploadFile(const std::string& address, UploadIdentity identity,
                         IUploadServiceSink* sink)
    : address_(nodeAddress(address)), identity_(std::move(identity)), sink_(sink) {}

int CUploadFile::UploadFile(const UploadTask& task) {
    if (file_) return assertFailed("!m_bUploading", RESULT_NOT_INITIALIZED);
    const auto file = CVMFileSimple::Create(CVMFileSimple::Simple);
    int result = file->fopen(task.path, "rb");
    if (result == RESULT_OK) result = file->fseek(0, SEEK_END);
    // Sizes and offsets have 32 bits, so 4 GiB or more is refused, and so is a negative position.
    if (result == RESULT_OK && !std::in_range<uint32_t>(file->ftell())) result = RESULT_NO_ROOM;
    if (result != RESULT_OK) {
        logWarn("CUploadFile::UploadFile,can't open the file=", task.path, " this=", this);
        return result;
    }
    file_ = file;
    fileSize_ = file->ftell();
    task_ = task;
    return Connect();
}

int CUploadFile::Connect() {
    CNetAddress node;
    int result = node.Set(address_);
    if (result == RESULT_OK)
        result = CTPMgr::Instance().CreateThreadProxyConnector(CONNECTION_TP_DETECTION, connector_);
    return result == RESULT_OK ? connector_->AsyncConnect(this, node) : result;
}

void CUploadFile::CloseConnection() {
    hangUp(connector_, transport_);
    stage_ = Stage::Asking;
    pending_.reset();
    sendTimer_.Cancel();
}

void CUploadFile::ReconnectLater() {
    CloseConnection();
    reconnectTimer_.Schedule(this, 5s, 1);
}

void CUploadFile::OnLastRelease() {
    sink_ = nullptr;
    CloseConnection();
    // CloseConnection leaves this timer alone; running on, it would connect again for a released
    // object.
    reconnectTimer_.Cancel();
    file_ = nullptr;
}

void CUploadFile::OnConnectIndication(int result, ITransport* transport, IAcceptorConnectorId*) {
    logInfo("CUploadFile::OnConnectIndication,nResult=", result, " this=", this);
    transport_ = transport;
    if (result != RESULT_OK || transport->Open(this) != RESULT_OK) return ReconnectLater();
    SendRequest();
}

void CUploadFile::OnDisconnect(int reason, ITransport*) {
    logInfo("CUploadFile::OnDisconnect,inReason=", reason, " this=", this);
    ReconnectLater();
}

void CUploadFile::OnTimer(CTimerWrapper* timer) {
    if (timer == &sendTimer_) return SendFileData();
    if (Connect() != RESULT_OK) ReconnectLater();
}

/// Whether the message has left. When there was no room, it waits in pending_.
template <class Message>
bool CUploadFile::Send(const Message& message) {
    // False has two meanings: the message waits in pending_, or it couldn't be encoded and End has
    // already run. SendFileData therefore looks at stage_ and sink_ before it goes on.
    if (CUpLoadPduBase::Encode(message, pending_.emplace()) == RESULT_OK) return SendPending();
    End(UploadStatus::Failed);
    return false;
}

bool CUploadFile::SendPending() {
    if (pending_ && transport_->SendData(*pending_) == RESULT_OK) pending_.reset();
    return !pending_;
}

void CUploadFile::SendRequest() {
    // Type 5 with urgent goes out as 0x8005; with type 0 the urgent mark is dropped.
    const bool typed = task_.uploadType != 0;
    stage_ = Stage::Asking;
    Send(CUpLoadRequestExPdu{
        .siteId = identity_.siteId,
        .userId = identity_.userId,
        .fileName = nameOf(task_.path),
        .fileSize = fileSize_,
        .confId = identity_.confId,
        .albAddress = identity_.albAddress,
        .typed = typed,
        .uploadType = task_.uploadType | (typed && task_.urgent ? urgentUpload : 0),
        .description = task_.description});
}

void CUploadFile::OnReceive(CDataPackage& package, ITransport*) {
    CUpLoadPduBase pdu;
    if (CUpLoadPduBase::DecodePdu(package, pdu) != RESULT_OK) return;
    pdu.Dispatch(this, &CUploadFile::HandleUpLoadResponse, &CUploadFile::HandleReloadResponse,
                 &CUploadFile::HandleEndResponse);
}

void CUploadFile::HandleUpLoadResponse(const CUpLoadResponsePdu& answer) {
    if (answer.result != RESULT_OK) return End(UploadStatus::Failed);
    savedName_ = answer.savedName;
    logInfo("CUploadFile::HandleUpLoadResponse,m_strSaveFileName=", savedName_, " this=", this);
    sink_->OnUploadStatus(task_.path, UploadStatus::Running, 0);
    // The sink may have released this object in the call, and file_ is then gone.
    if (sink_) StartSending(0);
}

void CUploadFile::HandleReloadResponse(const CUploadReloadResponse& answer) {
    logInfo("CUploadCli::HandleReloadResponse, rv =", answer.result, ", size=", answer.size,
            " this=", this);
    // A size equal to fileSize_ is accepted: no piece is left and the end request follows at once.
    if (answer.result != RESULT_OK || answer.size > fileSize_) return SendRequest();
    StartSending(answer.size);
}

void CUploadFile::HandleEndResponse(const CUploadEndResponse& answer) {
    logInfo("CUploadFile::HandleEndResponse, m_bReadFinished=", stage_ == Stage::Ending,
            ", playfile=", answer.playFile, " this=", this);
    if (stage_ != Stage::Ending) return;
    if (answer.result == RESULT_OK) return End(UploadStatus::Finished);
    logWarn("CUploadCli::HandleEndResponse, rv = ", answer.result, " this=", this);
    End(UploadStatus::Failed);
}

void CUploadFile::StartSending(uint32_t offset) {
    if (file_->fseek(offset, SEEK_SET) != RESULT_OK) return End(UploadStatus::Failed);
    stage_ = Stage::Sending;
    pending_.reset();
    sent_ = offset;
    lastPercent_ = Percent();
    sendTimer_.Schedule(this, 500ms);
    SendFileData();
}

void CUploadFile::SendFileData() {
    // SendPending comes before the look at the stage, so a request or end request that was held up
    // leaves from here too.
    if (!SendPending() || stage_ != Stage::Sending) return;
    // At most 5 * 65536 = 327680 bytes are read in one call; OnSend or the timer brings the next.
    for (int piece = 0; piece < piecesAtOnce && sent_ < fileSize_; ++piece)
        if (!SendNextPiece()) break;
    // A failed piece has put stage_ back to Asking through End. An empty file comes here directly,
    // with 0 of 0 bytes sent.
    if (stage_ == Stage::Sending && sent_ == fileSize_ && !pending_) {
        stage_ = Stage::Ending;
        Send(CUploadEndRequest{.savedName = savedName_, .fileSize = fileSize_});
    }
    if (sink_ && Percent() > lastPercent_) {
        lastPercent_ = Percent();
        sink_->OnUploadStatus(task_.path, UploadStatus::Running, lastPercent_);
    }
}

bool CUploadFile::SendNextPiece() {
    // 150000 bytes make pieces of 65536, 65536 and 18928. A file that shrank meanwhile reads short
    // and fails.
    std::string bytes(std::min(pieceSize, fileSize_ - sent_), '\0');
    if (file_->read(bytes.data(), bytes.size()) != std::ssize(bytes)) {
        End(UploadStatus::Failed);
        return false;
    }
    // Counted before sending, because a piece that finds no room waits in pending_ and isn't read
    // again.
    sent_ += bytes.size();
    return Send(CUploadSendData{CDataPackage::Copy(bytes)});
}

// 100 is for the node's word that it has the file.
uint32_t CUploadFile::Percent() const {
    // In 32 bits the product would overflow from 42949673 bytes on.
    return fileSize_ == 0 ? 0 : std::min<uint64_t>(uint64_t{sent_} * 100 / fileSize_, 99);
}

void CUploadFile::End(UploadStatus status) {
    CloseConnection();
    // sink_ is emptied before the call, so nothing that the sink sets off can report a second end.
    std::exchange(sink_, nullptr)
        ->OnUploadStatus(task_.path, status, status == UploadStatus::Finished ? 100 : 0);
}
