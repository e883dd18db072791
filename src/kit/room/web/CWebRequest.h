#pragma once

#include <optional>

#include "kit/base/http/IHttpClient.h"
#include "kit/base/thread/CTimerWrapper.h"

// How a request ends, besides RESULT_OK and RESULT_TIMEOUT.
inline constexpr int WEB_RESULT_CANT_CONNECT = 1;
inline constexpr int WEB_RESULT_BAD_ANSWER = 2; // unreadable, or its status isn't 200

class IHttpResponse {
public:
    virtual ~IHttpResponse() = default;

    /// Once for each request. The sink may send the next one, or delete the request.
    virtual void OnResponse(int result, const std::string& body) = 0;
};

/// One connection to a web address, for one request at a time. A request whose connection breaks is
/// sent again a second later.
class CWebRequest final : IHttpClientSink, CTimerWrapperSink {
public:
    explicit CWebRequest(IHttpResponse& sink) : sink_(sink) {}
    ~CWebRequest() override { Close(); }

    /// False when it is no address.
    bool SetUrl(const std::string& address);
    /// Sends the requests from now on to this path below that of the address, without its query.
    void SetPath(const std::string& path);

    /// A POST, or a GET when the body is empty.
    int SendRequest(std::string body);
    bool IsBusy() const { return body_.has_value(); }
    CTimeValueWrapper GetAge() const { return steadyNow() - begun_; }

    /// Starts the request over when its present attempt has taken that long.
    void RetryAfter(CTimeValueWrapper limit);
    /// Forgets the request without a word, and closes the connection.
    void Reset();

private:
    enum Status { Idle, Connecting, Connected, Waiting };

    void OnConnect(int result, IHttpClient*) override;
    void OnReceive(CDataPackage& data, ITransport*) override;
    void OnSend(ITransport*) override {}
    void OnDisconnect(int reason, ITransport*) override;
    void OnTimer(CTimerWrapper*) override;

    void SendRequest_i();
    int Connect();
    void Close();
    void End(int result, const std::string& answer = {});

    IHttpResponse& sink_;
    std::string address_;
    std::string basePath_;
    std::string path_;

    std::optional<std::string> body_; // of the request that is owed an answer
    CTimeValueWrapper begun_{};
    CTimeValueWrapper attemptBegun_{};

    Status m_status = Idle;
    CSmartPointerT<IHttpClient> client_;
    CTimerWrapper resendTimer_;
    CTimerWrapper failureTimer_; // keeps the sink from being called inside SendRequest
};
