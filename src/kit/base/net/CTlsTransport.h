#pragma once

#include <openssl/types.h>

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "kit/base/net/ITransport.h"

/// An encrypted connection over another transport. The server must prove that it is the host.
/// Only to be made where OpenSsl can be loaded.
class CTlsTransport : public CReferenceControlTimerDeleteT<ITransport>, private ITransportSink {
public:
    CTlsTransport(CSmartPointerT<ITransport> inner, const std::string& host);
    ~CTlsTransport() override;

    /// Calls back once, when the connection may be opened or has failed.
    int Handshake(std::function<void(int result)> onEnd);

    int Open(ITransportSink* sink) override;
    ITransportSink* GetSink() const override { return sink_; }
    int SendData(CDataPackage& package) override;
    int SetOption(uint32_t option, void* argument) override;
    int GetOption(uint32_t option, void* argument) override;
    int Disconnect(int reason) override;

private:
    struct Deleter {
        void operator()(SSL* tls) const;
    };

    void OnReceive(CDataPackage& package, ITransport* transport) override;
    void OnSend(ITransport* transport) override;
    void OnDisconnect(int reason, ITransport* transport) override;

    void ContinueHandshake();
    void ReadPlain();
    int Flush();
    void End(int reason);
    CSmartPointerT<ITransport> TakeInner();
    CSmartPointerT<ITransport> GetInner() const;

    mutable std::mutex lock_; // options come from other threads too
    CSmartPointerT<ITransport> inner_;
    std::unique_ptr<SSL, Deleter> tls_;
    std::function<void(int)> onHandshake_;
    ITransportSink* sink_ = nullptr;
    CDataPackage unsent_;  // encrypted, not taken by the inner transport yet
    bool blocked_ = false; // the sink waits for OnSend
    std::atomic<bool> tellEnd_{false};
};
