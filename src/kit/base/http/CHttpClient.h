#pragma once

#include <memory>

#include "kit/base/core/IObserver.h"
#include "kit/base/http/CHttpBase.h"
#include "kit/base/net/IConnector.h"
#include "kit/base/proxy/CHttpProxyInfo.h"
#include "kit/base/proxy/IAuthenticator.h"

/// Connects to the server of its URL or to a proxy, follows redirects and answers challenges. It
/// lives on the thread that opens it.
class CHttpClient : public CHttpBase, public IAcceptorConnectorSink, public IObserver {
public:
    explicit CHttpClient(CSmartPointerT<CHttpUrl> url, CSmartPointerT<CHttpProxyInfo> proxy = {});
    ~CHttpClient() override;

    int AsyncOpen(IHttpClientSink* sink) override;
    int SendData(CDataPackage& data) override;
    int Disconnect(int reason) override;

    CSmartPointerT<CHttpUrl> GetUrl() const override { return url_; }
    int SetRequestHeader(std::string_view name, std::string_view value) override;
    int SetMethod(std::string_view method) override;
    int SetPath(std::string_view path) override;
    std::string GetMethod() const override;
    int GetResponseStatus(int& status) const override;
    int GetResponseHeader(std::string_view name, std::string& value) const override;

    /// Gives the connection away, once the peer has made a tunnel of it.
    CSmartPointerT<ITransport> DetachTransport();

protected:
    int ParserHttpProtocol_t(std::string_view& data) override;
    int Disconnect_i(int reason) override;
    void OnDisconnect(int reason, ITransport* transport) override;
    void OnConnectIndication(int result, ITransport* transport,
                             IAcceptorConnectorId* connector) override;
    void OnObserve(const std::string& topic, int result, const std::string& text) override;

    /// Follows a redirect. A proxy that was only the second choice is the second choice again.
    virtual int OpenAnew() { return AsyncOpen(sink_); }

    bool IsThroughProxy() const { return proxyInfo_ && !wwwMode_; }
    int SendSavedRequest();
    void UseProxy(CSmartPointerT<CHttpProxyInfo> proxy);
    void CancelConnect();

    CSmartPointerT<CHttpUrl> url_;

private:
    static constexpr int redirectLimit = 10;

    int Connect_i(const std::string& host, uint16_t port);
    void ReplaceRequestHeader(HttpAtom name, std::string_view value);
    void UpdateUri();
    int Redirect();

    int AnswerChallenge();
    int ProcessAuthorization();
    int SetAuthorizationHeader(std::string_view challenge);
    void ForgetAuthorization();
    void ForgetUsedAnswer();
    HttpAtom AuthorizationHeader() const;
    int DoAuthorizationOpen_i();

    CSmartPointerT<IConnector> connector_;
    std::string savedBody_; // of the present request, to send it again
    int redirects_ = 0;

    CSmartPointerT<CHttpProxyInfo> proxyInfo_; // in www mode: the server, with our user there
    bool wwwMode_ = false;                     // the server asks, not a proxy
    std::unique_ptr<IAuthenticator> authenticator_;
    int authTries_ = 3;               // answers left once one was refused
    bool inCredentialDialog_ = false; // the user is asked, OnObserve brings the answer
    std::string savedChallenge_;
};
