/*
 * Connects through one of three inner connectors, chosen once by Initialize, and reports to the
 * sink. Success and failure both end in OnConnectResult, which clears the attempt before it tells
 * the sink.
 */
#include "kit/base/net/CConnectorWrapper.h"

#include "kit/base/net/CTcpConnector.h"
#include "kit/base/net/CUdpConnector.h"
#include "kit/base/proxy/CProxyConnectorT.h"

int CConnectorWrapper::Initialize(int type) {
    if (connector_) return assertFailed("m_connector==NULL", RESULT_ALREADY_INITIALIZED);
    switch (type) {
        case CONNECTION_TCP:
            connector_ = std::make_unique<CTcpConnector>(*this);
            return RESULT_OK;
        case CONNECTION_UDP:
            connector_ = std::make_unique<CUdpConnector>(*this);
            return RESULT_OK;
        case CONNECTION_PROXY:
            connector_ = std::make_unique<CProxyConnectorT>(*this);
            return RESULT_OK;
        default:
            logError("CConnectorWrapper::Initialize, invalid type=", type, " this=", this);
            return RESULT_INVALID_ARGUMENT;
    }
}

int CConnectorWrapper::AsyncConnect(IAcceptorConnectorSink* sink, const CNetAddress& remote,
                                    CTimeValueWrapper, const std::string&,
                                    const CNetAddress* local) {
    sink_ = sink;
    // An immediate failure takes the way through the timer, so the sink never hears of it inside
    // this call. The caller gets RESULT_OK here too.
    if (!connector_ || connector_->Connect(remote, local) != 0)
        failureTimer_.Schedule(this, 0us, 1);
    return RESULT_OK;
}

int CConnectorWrapper::CancelConnect() {
    sink_ = nullptr;
    failureTimer_.Cancel();
    if (connector_) connector_->Close();
    return RESULT_OK;
}

void CConnectorWrapper::OnTimer(CTimerWrapper*) { OnConnectResult(RESULT_CONNECT_FAILED, nullptr); }

void CConnectorWrapper::OnConnectResult(int result, CSmartPointerT<ITransport> transport) {
    const CSmartPointerT self(this); // the sink may let go of this
    // Copied because CancelConnect clears sink_. Clearing up first lets the sink begin another
    // attempt from within its call.
    IAcceptorConnectorSink* sink = sink_;
    CancelConnect();
    // The transport is held here only for the length of the call.
    if (sink) sink->OnConnectIndication(result, transport.get(), this);
}
