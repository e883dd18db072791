/*
 * Connects over TCP first, then has a CTlsTransport do the handshake on top, and tells the sink
 * once the outcome is known. Control runs from AsyncConnect through OnConnectIndication to Report,
 * which hands over the transport or, on failure, null. Create wraps all this in a proxy, so that
 * users on other threads can call it.
 */
#include "kit/base/net/CTlsConnector.h"

#include "kit/base/core/OpenSsl.h"
#include "kit/base/net/CThreadProxyConnector.h"
#include "kit/base/tp/CTPMgr.h"

int CTlsConnector::Create(CSmartPointerT<IConnector>& connector) {
    connector =
        makeCounted<CThreadProxyConnector>(CONNECTION_TCP, false, makeCounted<CTlsConnector>());
    return RESULT_OK;
}

int CTlsConnector::AsyncConnect(IAcceptorConnectorSink* sink, const CNetAddress& remote,
                                CTimeValueWrapper timeout, const std::string& text,
                                const CNetAddress* local) {
    if (!loadLibrary<OpenSsl>()) return RESULT_FAILURE;
    sink_ = sink;
    host_ = remote.GetHostText(); // never empty: without a name any certificate would do
    const int result = CTPMgr::Instance().CreateBaseConnector(CONNECTION_TCP, tcp_);
    return result == RESULT_OK ? tcp_->AsyncConnect(this, remote, timeout, text, local) : result;
}

void CTlsConnector::OnConnectIndication(int result, ITransport* transport, IAcceptorConnectorId*) {
    if (result != RESULT_OK) return Report(result);
    transport_ = makeCounted<CTlsTransport>(transport, host_);
    result = transport_->Handshake([this](int outcome) { Report(outcome); });
    // The inner transport couldn't be opened and the callback wasn't kept, so nobody else reports
    // this.
    if (result != RESULT_OK) Report(result);
}

void CTlsConnector::Report(int result) {
    const CSmartPointerT<CTlsConnector> self(this);
    // Both members are emptied before the call, so a sink that cancels in it doesn't disconnect
    // the transport it just got.
    const auto transport = std::exchange(transport_, nullptr);
    if (auto* const sink = std::exchange(sink_, nullptr))
        sink->OnConnectIndication(result, result == RESULT_OK ? transport.get() : nullptr, this);
}

int CTlsConnector::CancelConnect() {
    sink_ = nullptr;
    if (const auto transport = std::exchange(transport_, nullptr)) transport->Disconnect(RESULT_OK);
    return tcp_ ? tcp_->CancelConnect() : RESULT_OK;
}
