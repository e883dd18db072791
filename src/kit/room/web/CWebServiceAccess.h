#pragma once

#include <deque>
#include <functional>
#include <memory>

#include "kit/conference/messages/Ids.h"
#include "kit/room/web/CWebRequest.h"

/// The sink may delete the access object from inside a call.
class IWebServiceAccessSink {
public:
    virtual ~IWebServiceAccessSink() = default;

    virtual void OnSubmitQuestionResult(int /*result*/, const std::string& /*questionId*/) {}
    /// RESULT_OK, a WEB_RESULT_ or RESULT_TIMEOUT. The tag of a post by path is its path.
    virtual void OnPostMessageResult(int result, const std::string& tag,
                                     const std::string& answer) = 0;
};

struct WebAccessOptions {
    bool keepFailed = false; // a request that fails is sent again, and its sink hears of no failure
    bool dump = false;       // what waits is written to the home directory every five minutes
    std::chrono::seconds timeout{0}; // 0: none
    bool noRetry = false; // a request that is too slow is given up, also when nobody waits for it
};

/// The class that a report is about.
struct WebConference {
    std::string confId;
    uint64_t siteId = 0;
    uint32_t serviceType = 0;
};

/// Sends requests to a web service of the site, one after the other. It lives on the thread that
/// calls Init, which comes first; what only queues a request may then be called from any thread.
class CWebServiceAccess final : IHttpResponse, CTimerWrapperSink {
public:
    /// A second call forgets the request that is under way, and the reports that wait.
    int Init(const std::string& address, IWebServiceAccessSink* sink, WebAccessOptions options);
    int SetUrl(const std::string& address);
    const std::string& GetUrl() const { return address_; }

    // Questions and reports leave within five seconds; the reports of one kind as one document.
    int SubmitQuestion(const WebConference& conference, UserId user, const std::string& question);
    int Answer(const WebConference& conference, const std::string& questionId,
               const std::string& answer, UserId user, bool published, const std::string& userName);
    int ReportConfStatus(const WebConference& conference, int status);
    int ReportRecord(const WebConference& conference, const std::string& server,
                     const std::string& fileName);
    int TkCreation(const std::string& text);

    // Posts and GET requests leave as soon as it is their turn.
    int PostMessage(const std::string& tag, const std::string& message, bool urgent);
    int PostMessageByPath(const std::string& path, const std::string& message);
    int SendMessageByGet(const std::string& pathAndQuery);

    /// Answers RESULT_NOT_FOUND, whether it found the post or not.
    int CancelPostMessage(const std::string& tag);
    /// True when nobody has asked for anything for that long.
    bool IsIdle(std::chrono::seconds time) const;

private:
    enum class Kind { Question, TaggedPost, Get, PathPost, Report };

    struct Request {
        Kind kind;
        std::string body{};
        std::string tag{}; // or the path
    };

    /// A document that collects elements until it is sent.
    struct Report {
        const char* endTag;
        std::string text{};
    };

    int OnOwnerThread(std::function<void()> work);
    int AddToReport(Report& report, std::string opening, std::string element);
    int Queue(std::deque<Request>& queue, Request request, bool first = false);

    bool SendNext();
    std::optional<Request> TakeNext();
    void CheckTimeLimit();
    void Dump() const;

    void OnTimer(CTimerWrapper* timer) override;
    void OnResponse(int result, const std::string& answer) override;

    std::string address_;
    IWebServiceAccessSink* sink_ = nullptr;
    WebAccessOptions options_;
    CSmartPointerT<CThreadWrapper> owner_;
    std::shared_ptr<const bool> alive_ = std::make_shared<bool>(); // for what other threads post

    std::optional<Request> current_; // under way, or failed and kept
    std::deque<Request> questions_;
    std::deque<Request> posts_;
    std::deque<Request> gets_;
    Report statusReport_{"</confStatusReport>"};
    Report recordReport_{"</confRecordReport>"};
    Report answerReport_{"</qaAnswer>"};
    Report tokenReport_{"</tkCreation>"};

    std::atomic<CTimeValueWrapper> lastActivity_{CTimeValueWrapper{}};
    CTimeValueWrapper lastDump_{};
    int idleTicks_ = 0;

    CWebRequest request_{*this};
    CTimerWrapper periodicTimer_;
    CTimerWrapper kickTimer_;
};
