#include "kit/base/proxy/CHttpProxyConnectorT.h"

int CHttpProxyConnectorT::Connect(const CNetAddress& remote, const CNetAddress*) {
    const auto host = remote.GetHostText();
    const auto address = remote.GetPort() == 443
                             ? "https://" + host
                             : "http://" + host + ":" + std::to_string(remote.GetPort());
    const auto url = makeCounted<CHttpUrl>();
    if (!url->Initialize(address)) {
        logError("CHttpProxyConnectorT::Connect, unknown URL=", address, " this=", this);
        return -1;
    }
    Close();
    client_ = makeCounted<CHttpClient>(url, proxy_);
    client_->SetMethod("CONNECT");
    return client_->AsyncOpen(this) == RESULT_OK ? 0 : -1;
}

void CHttpProxyConnectorT::OnConnect(int result, IHttpClient*) {
    CDataPackage nothing;
    if (result == RESULT_OK) result = client_->SendData(nothing);
    if (result != RESULT_OK) OnDisconnect(result, nullptr);
}

void CHttpProxyConnectorT::OnReceive(CDataPackage& data, ITransport*) {
    int status = 0;
    client_->GetResponseStatus(status);
    logInfo("CHttpProxyConnectorT::OnReceive, len=", data.GetPackageLength(), " lState=", status,
            " this=", this);
    if (status != 200) {
        logWarn("CHttpProxyConnectorT::OnReceive, content: \n", data.FlattenPackage());
        return OnDisconnect(status / 100 == 5 ? RESULT_PROXY_REFUSED : RESULT_FAILURE, nullptr);
    }
    auto transport = client_->DetachTransport();
    Close();
    owner_.OnConnectResult(RESULT_OK, std::move(transport));
}

void CHttpProxyConnectorT::OnDisconnect(int reason, ITransport*) {
    Close();
    owner_.OnConnectResult(reason == RESULT_OK ? RESULT_SOCKET_FAILED : reason, nullptr);
}

void CHttpProxyConnectorT::Close() {
    if (const auto client = std::exchange(client_, nullptr)) client->Disconnect(RESULT_OK);
}
