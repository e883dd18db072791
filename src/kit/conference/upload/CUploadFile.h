/*
 * Declares an upload that runs by itself once UploadFile has succeeded: connector, transport and
 * timers call back through private bases, so the owner only waits for the sink or releases the
 * object. What belongs to the file (task_, file_, fileSize_) outlives a connection; what belongs
 * to the exchange (stage_, pending_, sent_) starts anew with the next one.
 */
#pragma once

#include <optional>

#include "kit/base/files/IVMFile.h"
#include "kit/base/net/IConnector.h"
#include "kit/base/thread/CTimerWrapper.h"
#include "kit/conference/common/ClosedOnRelease.h"
#include "kit/conference/messages/Ids.h"
#include "kit/conference/upload/IUploadService.h"

struct CUpLoadResponsePdu;
struct CUploadReloadResponse;
struct CUploadEndResponse;

/// Who uploads, and for which class.
struct UploadIdentity {
    std::string albAddress{};
    UserId userId{};
    uint64_t siteId = 0;
    std::string confId{};
};

struct UploadTask {
    std::string path{};
    // 0 stands for no type, and urgent then has no effect.
    uint32_t uploadType = 0;
    bool urgent = false;
    std::string description{};
};

/// Sends one file to an upload node; from its start again whenever the connection was lost.
/// Releasing it stops that.
class CUploadFile final : public ClosedOnRelease<IReferenceControl>,
                          private IAcceptorConnectorSink,
                          private ITransportSink,
                          private CTimerWrapperSink {
public:
    CUploadFile(const std::string& address, UploadIdentity identity, IUploadServiceSink* sink);

    // A failure is only returned; the sink isn't told.
    int UploadFile(const UploadTask& task);
    const std::string& GetPath() const { return task_.path; }

private:
    int Connect();
    void CloseConnection();
    void ReconnectLater();
    void SendRequest();
    void StartSending(uint32_t offset);
    void SendFileData();
    bool SendNextPiece();
    template <class Message>
    bool Send(const Message& message);
    bool SendPending();
    uint32_t Percent() const;
    void End(UploadStatus status);

    void HandleUpLoadResponse(const CUpLoadResponsePdu& answer);
    void HandleReloadResponse(const CUploadReloadResponse& answer);
    void HandleEndResponse(const CUploadEndResponse& answer);

    void OnLastRelease() override;
    void OnConnectIndication(int result, ITransport* transport, IAcceptorConnectorId*) override;
    void OnReceive(CDataPackage& package, ITransport*) override;
    void OnSend(ITransport*) override { SendFileData(); }
    void OnDisconnect(int reason, ITransport*) override;
    void OnTimer(CTimerWrapper* timer) override;

    const std::string address_;
    const UploadIdentity identity_;
    IUploadServiceSink* sink_; // none after the end
    UploadTask task_;
    // Set once and kept to the last release, which also bars a second UploadFile.
    CSmartPointerT<IVMFile> file_;
    uint32_t fileSize_ = 0;

    CSmartPointerT<IConnector> connector_;
    CSmartPointerT<ITransport> transport_;
    // Asking lasts until the node's answer lets the pieces start, Ending from the end request to
    // its answer.
    enum class Stage { Asking, Sending, Ending } stage_ = Stage::Asking;
    std::optional<CDataPackage> pending_; // what the transport had no room for
    // The node's name for the file, handed back in the end request.
    std::string savedName_;
    // Counts what was read from the file, a piece in pending_ included.
    uint32_t sent_ = 0;
    uint32_t lastPercent_ = 0;
    CTimerWrapper reconnectTimer_;
    CTimerWrapper sendTimer_;
};
