#include "kit/base/http/CHttpClientViaProxy.h"

CHttpClientViaProxy::~CHttpClientViaProxy() { CProxyManager::Instance().RemoveObserver(this); }

int CHttpClientViaProxy::AsyncOpen(IHttpClientSink* sink) {
    if (!sink) return assertFailed("inSink", RESULT_INVALID_ARGUMENT);
    if (openCount_++ == 0) {
        directTimer_.Schedule(this, 5s, 1);
        return CHttpClient::AsyncOpen(sink);
    }

    CSmartPointerT<CHttpProxyInfo> proxy;
    const auto answer =
        CProxyManager::Instance().GetProxyInfo(url_->GetHost(), url_->GetPort(), proxy);
    if (answer == ProxyAnswer::Later) return CProxyManager::Instance().AddObserver(this);
    // A proxy would read what is meant for an encrypted connection.
    if (answer != ProxyAnswer::Given || proxy == triedProxy_ || url_->GetScheme() == "https") {
        logWarn("CHttpClientViaProxy::AsyncOpen, GetProxyInfo() none. addr=", url_->GetHost(),
                " port=", url_->GetPort(), " this=", this);
        return RESULT_FAILURE;
    }
    triedProxy_ = proxy;
    UseProxy(proxy);
    return CHttpClient::AsyncOpen(sink);
}

int CHttpClientViaProxy::OpenAnew() {
    openCount_ = 0;
    triedProxy_ = nullptr;
    if (IsThroughProxy()) UseProxy(nullptr);
    return AsyncOpen(sink_);
}

void CHttpClientViaProxy::OnTimer(CTimerWrapper*) {
    logInfo("CHttpClientViaProxy::OnTimer this=", this);
    CancelConnect();
    OnConnectIndication(RESULT_FAILURE, nullptr, nullptr);
}

void CHttpClientViaProxy::OnConnectIndication(int result, ITransport* transport,
                                              IAcceptorConnectorId*) {
    const CSmartPointerT<CHttpClientViaProxy> self(this);
    directTimer_.Cancel();
    CancelConnect();
    if (result == RESULT_OK) result = UseTransport(transport);
    if (result != RESULT_OK) {
        result = NextRoute(result);
        if (result == RESULT_OK) return;
    }
    if (!told_) {
        told_ = result == RESULT_OK;
        if (sink_) sink_->OnConnect(result, this);
        return;
    }
    if (result == RESULT_OK) result = SendSavedRequest();
    if (result != RESULT_OK) Fail(result, result);
}

// RESULT_OK when another connect is on its way, else what the sink is to hear.
int CHttpClientViaProxy::NextRoute(int result) {
    if (openCount_ < 2) return AsyncOpen(sink_);
    if (result == RESULT_PROXY_REFUSED) return result;
    const bool another = CProxyManager::Instance().OnProxyFailed(
                             url_->GetHost(), url_->GetPort()) == RESULT_ALREADY_EXISTS;
    return another && AsyncOpen(sink_) == RESULT_OK ? RESULT_OK : RESULT_NOT_FOUND;
}

void CHttpClientViaProxy::OnObserve(const std::string& topic, int result, const std::string& text) {
    if (topic != "HttpProxyManager") return CHttpClient::OnObserve(topic, result, text);
    const int opened = AsyncOpen(sink_);
    if (opened != RESULT_OK && sink_) sink_->OnConnect(opened, this);
}

int CHttpClientViaProxy::Disconnect_i(int reason) {
    directTimer_.Cancel();
    openCount_ = 0;
    told_ = false;
    triedProxy_ = nullptr;
    CProxyManager::Instance().RemoveObserver(this);
    return CHttpClient::Disconnect_i(reason);
}
