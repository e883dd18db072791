#pragma once

#include "kit/base/http/CHttpClient.h"
#include "kit/base/proxy/CProxyManager.h"
#include "kit/base/thread/CTimerWrapper.h"

/// Tries the server directly for 5 seconds and then through the proxies that there are. Its sink
/// sees one OnConnect: later connections send the request again by themselves.
class CHttpClientViaProxy : public CHttpClient, private CTimerWrapperSink {
public:
    using CHttpClient::CHttpClient;
    ~CHttpClientViaProxy() override;

    int AsyncOpen(IHttpClientSink* sink) override;

private:
    int OpenAnew() override;
    int Disconnect_i(int reason) override;
    void OnConnectIndication(int result, ITransport* transport,
                             IAcceptorConnectorId* connector) override;
    void OnObserve(const std::string& topic, int result, const std::string& text) override;
    void OnTimer(CTimerWrapper* timer) override;

    int NextRoute(int result);

    int openCount_ = 0; // since the last disconnect or redirect
    bool told_ = false; // the sink knows that we are connected
    CSmartPointerT<CHttpProxyInfo> triedProxy_;
    CTimerWrapper directTimer_;
};
