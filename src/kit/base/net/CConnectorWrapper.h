#pragma once

#include "kit/base/net/IConnector.h"
#include "kit/base/net/IInternalConnector.h"
#include "kit/base/thread/CTimerWrapper.h"

/// A connector for use on a network thread. Every outcome comes through the sink, after
/// AsyncConnect has returned.
class CConnectorWrapper final : public CReferenceControlT<IConnector>,
                                public IInternalConnectorOwner,
                                public CTimerWrapperSink {
public:
    ~CConnectorWrapper() override { CancelConnect(); }

    /// For CONNECTION_TCP, CONNECTION_UDP or CONNECTION_PROXY.
    int Initialize(int type);

    int AsyncConnect(IAcceptorConnectorSink* sink, const CNetAddress& remote,
                     CTimeValueWrapper timeout, const std::string& text,
                     const CNetAddress* local) override;
    int CancelConnect() override;

private:
    void OnConnectResult(int result, CSmartPointerT<ITransport> transport) override;
    void OnTimer(CTimerWrapper* timer) override;

    std::unique_ptr<IInternalConnector> connector_;
    IAcceptorConnectorSink* sink_ = nullptr; // while connecting
    CTimerWrapper failureTimer_;
};
