#pragma once

#include "kit/base/net/IConnector.h"

/// Makes a TP connection: another connector makes the lower connection, then a Client goes through
/// the handshake on it. Lives on one network thread.
template <class Client>
class CTPConnectorT final : public CReferenceControlT<IConnector> {
public:
    explicit CTPConnectorT(CSmartPointerT<IConnector> base) : base_(std::move(base)) {}
    ~CTPConnectorT() override { CancelConnect(); }

    /// The text is the connection's ID for the server.
    int AsyncConnect(IAcceptorConnectorSink* sink, const CNetAddress& remote,
                     CTimeValueWrapper timeout, const std::string& text,
                     const CNetAddress* local) override {
        ForgetClient();
        client_ = makeCounted<Client>(sink, this, text);
        return base_->AsyncConnect(client_.get(), remote, timeout, text, local);
    }

    /// A connection that was made stays.
    int CancelConnect() override {
        logInfo("CancelConnect, m_client =", client_.get(), " this=", this);
        ForgetClient();
        return base_->CancelConnect();
    }

private:
    void ForgetClient() {
        if (client_) client_->CancelHandShake();
        client_.reset();
    }

    const CSmartPointerT<IConnector> base_;
    CSmartPointerT<Client> client_;
};
