/*
 * Makes HTTP requests for a sink and listens to its client and to two timers through privately
 * inherited interfaces, so that callers see only the side of IHttpRequest. A running request and
 * an open connection are separate states: after a complete reply url_ is null, while request_ may
 * stay for the next request.
 */
#pragma once

#include "kit/base/http/IHttpClient.h"
#include "kit/base/http/IHttpRequest.h"
#include "kit/base/thread/CTimerWrapper.h"

/// Keeps its connection for the next request when the server does.
class CNetHttpRequest : public CReferenceControlT<IHttpRequest>,
                        private IHttpClientSink,
                        private CTimerWrapperSink {
public:
    static CSmartPointerT<IHttpRequest> Create() { return makeCounted<CNetHttpRequest>(); }
    ~CNetHttpRequest() override;

    int Get(const std::string& url, IHttpRequestSink* sink, int retries) override;
    int GetInParts(const std::string& url, IHttpRequestSink* sink) override;
    int Post(const std::string& url, const CDataPackage& body, IHttpRequestSink* sink,
             int retries) override;
    int GetStatus() const override { return status_; }

private:
    int Start(const std::string& url, IHttpRequestSink* sink, int retries);
    int Open();
    int Send();
    void TryAgain(int cost);
    void End(int result, CDataPackage& data);
    void DropClient();

    void OnConnect(int result, IHttpClient* client) override;
    void OnReceive(CDataPackage& data, ITransport* client) override;
    void OnSend(ITransport* client) override;
    void OnDisconnect(int reason, ITransport* client) override;
    void OnTimer(CTimerWrapper* timer) override;

    CSmartPointerT<CHttpUrl> url_; // of the request in flight
    CSmartPointerT<IHttpClient> request_;
    IHttpRequestSink* sink_ = nullptr;
    // Tries left. At 0 the next failure ends the request; a negative number is never counted down.
    int retries_ = 0;
    // Set back to 0 by each start, so it stays 0 after a timeout or when no connection lasted.
    int status_ = 0;
    bool isGet_ = true;
    bool inParts_ = false;
    bool onKeptConnection_ = false; // which the server may have closed by now
    CDataPackage body_;
    CTimerWrapper retryTimer_;
    CTimerWrapper silenceTimer_;
};
