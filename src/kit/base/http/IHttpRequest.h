#pragma once

#include <string>

#include "kit/base/core/CDataPackage.h"
#include "kit/base/core/CReferenceControlT.h"

class IHttpRequest;

class IHttpRequestSink {
public:
    virtual ~IHttpRequestSink() = default;

    /// RESULT_OK with the whole body, RESULT_HTTP_STATUS with that of another reply than "200",
    /// RESULT_TIMEOUT after a minute without a byte, RESULT_FAILURE when no connection lasted. The
    /// data is there for the length of the call, in which the request may be released or used anew.
    virtual void OnRequestEnd(int result, IHttpRequest* request, CDataPackage& data) = 0;
};

/// One request at a time, on the thread that makes it.
class IHttpRequest : public IReferenceControl {
public:
    /// The retries are made a second apart; a negative number never runs out.
    [[gnu::warn_unused_result]] virtual int Get(const std::string& url, IHttpRequestSink* sink,
                                                int retries) = 0;
    [[gnu::warn_unused_result]] virtual int Post(const std::string& url, const CDataPackage& body,
                                                 IHttpRequestSink* sink, int retries) = 0;

    /// OnRequestEnd brings each piece of the body as it arrives, with RESULT_MORE_FOLLOWS up to the
    /// last.
    [[gnu::warn_unused_result]] virtual int GetInParts(const std::string& url,
                                                       IHttpRequestSink* sink) = 0;

    /// The HTTP status of the reply that has ended the request; 0 when none did.
    virtual int GetStatus() const = 0;
};

inline constexpr int RESULT_MORE_FOLLOWS = 1;
