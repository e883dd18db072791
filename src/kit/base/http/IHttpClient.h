#pragma once

#include <string>
#include <string_view>

#include "kit/base/core/TimeValue.h"
#include "kit/base/http/CHttpUrl.h"
#include "kit/base/net/ITransport.h"

class IHttpClient;

/// Hears about the replies of a client, on the thread that opened it. The transport is that client.
class IHttpClientSink : public ITransportSink {
public:
    /// The client takes requests, or couldn't connect. Comes again when a redirect or an
    /// authentication leads to another connection: send the request again then.
    virtual void OnConnect(int result, IHttpClient* client) = 0;
};

/// One HTTP connection. Every SendData makes a request of the package, and OnReceive brings the
/// body of its reply, an empty one too. In parts, the first piece comes with the head and may be
/// empty, and so may the last.
class IHttpClient : public ITransport {
public:
    IHttpClientSink* GetSink() const override = 0;

    [[gnu::warn_unused_result]] virtual int AsyncOpen(IHttpClientSink* sink) = 0;
    int Open(ITransportSink*) override { return RESULT_UNEXPECTED; }

    virtual CSmartPointerT<CHttpUrl> GetUrl() const = 0;

    /// An empty value removes the header. Values that would end the line are refused.
    virtual int SetRequestHeader(std::string_view name, std::string_view value) = 0;
    virtual int SetMethod(std::string_view method) = 0;
    virtual int SetPath(std::string_view path) = 0;
    virtual std::string GetMethod() const = 0;

    virtual int GetResponseStatus(int& status) const = 0;
    virtual int GetResponseHeader(std::string_view name, std::string& value) const = 0;
};

inline constexpr uint32_t HTTP_OPT_NO_CONTENT_LENGTH = 311; // uint8_t: the request doesn't name it
inline constexpr uint32_t HTTP_OPT_NO_RESPONSE_BODY = 312;  // uint8_t: as to HEAD
inline constexpr uint32_t HTTP_OPT_BODY_IN_PARTS = 313; // uint8_t: later sends continue the body
inline constexpr uint32_t HTTP_OPT_RESPONSE_IN_PARTS = 315; // set uint8_t: OnReceive brings pieces
inline constexpr uint32_t HTTP_OPT_KEEP_ALIVE = 316;        // get uint8_t: may be used once more
inline constexpr uint32_t HTTP_OPT_RESPONSE_ENDED = 317;    // get uint8_t: no piece follows
inline constexpr uint32_t HTTP_OPT_LAST_RECEIVED = 318;     // get uint32_t: tick of the last bytes
inline constexpr uint32_t HTTP_OPT_ANSWERED = 319;    // get uint8_t: bytes came since the request
inline constexpr uint32_t HTTP_OPT_RECEIVED_AT = 320; // get CTimeValueWrapper: when bytes came last

/// An option that is one byte.
inline bool getFlag(IHttpClient& client, uint32_t option) {
    uint8_t value = 0;
    client.GetOption(option, &value);
    return value != 0;
}
