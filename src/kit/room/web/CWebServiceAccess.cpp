/*
 * Collects messages for a web service and sends them one after another through a single
 * CWebRequest. The calls that add a message pass their work through OnOwnerThread to the thread
 * that called Init, so Init must come first. A message waits in a queue or as an element of an
 * open report until SendNext moves it into current_, where it stays until OnResponse has its
 * result. The timers drive the rest: a periodic tick looks for work, limits the time and closes an
 * idle connection, and a kick after each finished request starts the next.
 */
#include "kit/room/web/CWebServiceAccess.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>

#include "kit/base/core/SetupConfig.h"
#include "kit/base/core/TextUtil.h"
#include "kit/base/thread/CThreadManager.h"

namespace {

const std::string declaration = R"(<?xml version="1.0" encoding="UTF-8"?>)";

// The content goes in as it is, so that elements can be nested; callers must escape text or wrap
// it in CDATA first. The attribute function below escapes its value itself.
std::string element(const std::string& name, const std::string& content) {
    return '<' + name + '>' + content + "</" + name + '>';
}

std::string attribute(const std::string& name, std::string_view value) {
    return ' ' + name + "=\"" + xmlEscape(value) + '"';
}

std::string idsOf(const WebConference& conference) {
    return attribute("siteId", std::to_string(conference.siteId)) +
           attribute("confId", conference.confId);
}

std::string attributesOf(const WebConference& conference) {
    return idsOf(conference) + attribute("servicetype", std::to_string(conference.serviceType));
}

std::optional<std::string> questionIdIn(const std::string& answer) {
    constexpr std::string_view startTag = "<qaId>";
    const size_t start = answer.find(startTag);
    // Without a start tag, start is npos and this search finds nothing, so the one check below
    // covers both tags. In "<qaId>42</qaId>" start is 0 and end is 8, which leaves 8 - 0 - 6 = 2
    // characters.
    const size_t end = answer.find("</qaId>", start);
    if (end == std::string::npos) return std::nullopt;
    return answer.substr(start + startTag.size(), end - start - startTag.size());
}

} // namespace

int CWebServiceAccess::Init(const std::string& address, IWebServiceAccessSink* sink,
                            WebAccessOptions options) {
    logInfo("CWebServiceAccess::Init, strurl=", loggableUrl(address), " this=", this);
    // There is no owner before the first Init, so a repeated Init doesn't start the timer again.
    if (!owner_) periodicTimer_.Schedule(this, 5s);
    owner_ = CThreadManager::GetCurrentThread();
    // Must be asked before Reset, which makes the request idle. A failed message that keepFailed
    // has left in current_ isn't under way, so it stays and goes to the new address.
    if (request_.IsBusy()) current_.reset();
    request_.Reset();
    request_.SetUrl(address);

    address_ = address;
    sink_ = sink;
    options_ = options;
    for (Report* report : {&statusReport_, &recordReport_, &answerReport_}) report->text.clear();
    lastActivity_ = lastDump_ = steadyNow();
    idleTicks_ = 0;
    return RESULT_OK;
}

int CWebServiceAccess::SetUrl(const std::string& address) {
    if (!owner_) return assertFailed("m_httprequest", RESULT_FAILURE);
    // Returning here also keeps the current path, which the request's SetUrl would replace.
    if (address == address_) return RESULT_OK;
    address_ = address;
    return request_.SetUrl(address) ? RESULT_OK : RESULT_INVALID_ARGUMENT;
}

int CWebServiceAccess::SubmitQuestion(const WebConference& conference, UserId user,
                                      const std::string& question) {
    const std::string content = element("siteId", std::to_string(conference.siteId)) +
                                element("confId", xmlEscape(conference.confId)) +
                                element("userId", std::to_string(toNumber(user))) +
                                element("question", xmlCData(question));
    // The finished document is captured by value, as the work may run after this call has
    // returned. Nothing is sent yet: the question waits for the next timer tick.
    return OnOwnerThread([this, body = declaration + element("qaSubmit", content)] {
        idleTicks_ = 0;
        questions_.push_back({Kind::Question, body});
    });
}

int CWebServiceAccess::Answer(const WebConference& conference, const std::string& questionId,
                              const std::string& answer, UserId user, bool published,
                              const std::string& userName) {
    logInfo("CWebServiceAccess::Answer, strQuestionID=", questionId, ", strAnswer=", answer,
            " this=", this);
    std::string text = "<answer" + attribute("id", questionId) +
                       attribute("userId", std::to_string(toNumber(user))) +
                       attribute("published", published ? "true" : "false") + '>';
    if (!answer.empty()) text += xmlCData(answer);
    if (!userName.empty()) text += element("username", xmlCData(userName));
    return AddToReport(answerReport_, declaration + "<qaAnswer" + idsOf(conference) + '>',
                       text + "</answer>");
}

int CWebServiceAccess::ReportConfStatus(const WebConference& conference, int status) {
    return AddToReport(statusReport_, declaration + "<confStatusReport>",
                       "<confStatus" + attributesOf(conference) +
                           attribute("status", std::to_string(status)) + "/>");
}

int CWebServiceAccess::ReportRecord(const WebConference& conference, const std::string& server,
                                    const std::string& fileName) {
    logInfo("CWebServiceAccess::ReportRecord, strConfID=", conference.confId,
            ", filenamewithpath=", fileName, " this=", this);
    return AddToReport(recordReport_, declaration + "<confRecordReport>",
                       "<record" + attributesOf(conference) + attribute("svrip", server) +
                           attribute("file", fileName) + "/>");
}

// The text is added unescaped, so it must already be well-formed XML.
int CWebServiceAccess::TkCreation(const std::string& text) {
    return AddToReport(tokenReport_, "<tkCreation>", text);
}

int CWebServiceAccess::PostMessage(const std::string& tag, const std::string& message,
                                   bool urgent) {
    // An urgent post overtakes the other posts, but not the questions and the three reports that
    // TakeNext prefers, nor a request under way.
    return Queue(posts_, {Kind::TaggedPost, message, tag}, urgent);
}

int CWebServiceAccess::PostMessageByPath(const std::string& path, const std::string& message) {
    logInfo("PostMessageByPath,strPath=", loggableUrl(path), " this=", this);
    return Queue(posts_, {Kind::PathPost, message, path});
}

int CWebServiceAccess::SendMessageByGet(const std::string& pathAndQuery) {
    if (pathAndQuery.empty()) return assertFailed("strMessage.length()", RESULT_INVALID_ARGUMENT);
    logInfo("CWebServiceAccess::SendMessageByGet, strMessage=", loggableUrl(pathAndQuery),
            " this=", this);
    // The path travels in the tag, and the body stays empty, which makes CWebRequest send a GET.
    return Queue(gets_, {.kind = Kind::Get, .tag = pathAndQuery});
}

int CWebServiceAccess::CancelPostMessage(const std::string& tag) {
    // Removes only the first waiting post with this tag; for a post by path, the tag is the path.
    if (const auto post = std::ranges::find(posts_, tag, &Request::tag); post != posts_.end())
        posts_.erase(post);
    // Questions and reports have an empty tag, so an empty one mustn't match the request under
    // way.
    if (current_ && current_->tag == tag && !tag.empty()) {
        current_.reset();
        request_.Reset();
        // Reset drops the request without a call to OnResponse, which would otherwise restore the
        // path.
        request_.SetPath({});
    }
    return RESULT_NOT_FOUND;
}

bool CWebServiceAccess::IsIdle(std::chrono::seconds time) const {
    return steadyNow() - lastActivity_.load() >= time;
}

int CWebServiceAccess::OnOwnerThread(std::function<void()> work) {
    if (!owner_) return assertFailed("m_httprequest", RESULT_NOT_INITIALIZED);
    lastActivity_ = steadyNow();
    if (owner_->IsCurrent()) {
        work();
        return RESULT_OK;
    }
    // Work that is still queued when alive_ has gone is dropped, as it would run on a dead object.
    // The result tells only whether posting succeeded, not how the work went.
    return owner_->GetMsgQueue()->Post([alive = std::weak_ptr(alive_), work = std::move(work)] {
        if (!alive.expired()) work();
    });
}

int CWebServiceAccess::AddToReport(Report& report, std::string opening, std::string element) {
    return OnOwnerThread(
        [this, &report, opening = std::move(opening), element = std::move(element)] {
            idleTicks_ = 0;
            // Only the first element brings the opening; later ones are appended. Two status
            // reports between two sends thus go out as one document with two confStatus elements.
            // The end tag is added when the report is taken.
            if (report.text.empty()) report.text = opening;
            report.text += element;
        });
}

int CWebServiceAccess::Queue(std::deque<Request>& queue, Request request, bool first) {
    return OnOwnerThread([this, &queue, request = std::move(request), first] {
        queue.insert(first ? queue.begin() : queue.end(), request);
        // Unlike questions and reports, which wait for a tick, a queued message goes out at once
        // if nothing is under way.
        SendNext();
    });
}

bool CWebServiceAccess::SendNext() {
    if (request_.IsBusy()) return true;
    // A message left here by keepFailed goes again before anything new is taken.
    if (!current_) current_ = TakeNext();
    if (!current_) return false;

    // A tagged post goes to the base path, while the other two kinds bring their own. Questions
    // and reports leave the path as it stands.
    if (current_->kind == Kind::TaggedPost) request_.SetPath({});
    if (current_->kind == Kind::PathPost || current_->kind == Kind::Get)
        request_.SetPath(current_->tag);
    return request_.SendRequest(current_->body) == RESULT_OK;
}

std::optional<CWebServiceAccess::Request> CWebServiceAccess::TakeNext() {
    const auto front = [](std::deque<Request>& queue) {
        Request request = std::move(queue.front());
        queue.pop_front();
        return request;
    };
    const auto closed = [](Report& report) {
        // Emptying the text closes the report, so the next element starts a new document with its
        // own opening.
        return Request{Kind::Report, std::exchange(report.text, {}) + report.endTag};
    };

    // The order of these checks is the priority: a question goes before a waiting report, a report
    // before a post, and the token report goes last.
    if (!questions_.empty()) return front(questions_);
    for (Report* report : {&statusReport_, &recordReport_, &answerReport_})
        if (!report->text.empty()) return closed(*report);
    if (!posts_.empty()) return front(posts_);
    if (!gets_.empty()) return front(gets_);
    if (!tokenReport_.text.empty()) return closed(tokenReport_);
    return std::nullopt;
}

// Somebody who waits for a post must hear of its end, however often it was begun again.
void CWebServiceAccess::CheckTimeLimit() {
    if (options_.timeout == 0s) return;
    const bool post = current_->kind == Kind::TaggedPost || current_->kind == Kind::PathPost;
    const bool giveUp = (post && sink_) || (options_.noRetry && !current_->body.empty());
    // GetAge counts from SendRequest across all attempts, but RetryAfter measures the present one.
    // With a limit of 30 seconds, a post with a sink ends at the first tick after 30 seconds,
    // while a report without noRetry is only started over.
    if (!giveUp || request_.GetAge() < options_.timeout)
        return request_.RetryAfter(options_.timeout);
    // Reset tells nobody, so OnResponse is called by hand to deliver the timeout.
    request_.Reset();
    OnResponse(RESULT_TIMEOUT, {});
}

void CWebServiceAccess::Dump() const {
    std::string lines;
    if (current_ && !current_->body.empty()) lines += current_->body + '\n';
    // The end tag goes only into the copy; the report itself stays open for more elements.
    for (const Report* report : {&statusReport_, &answerReport_, &recordReport_})
        if (!report->text.empty()) lines += report->text + report->endTag + '\n';
    for (const Request& post : posts_) lines += post.body + '\n';
    for (const Request& question : questions_) lines += question.body + '\n';
    for (const Request& get : gets_) lines += get.tag + '\n';

    CLogWrapper::CRecorder name;
    name.Append("/webaccess_").Append(Hex{reinterpret_cast<uintptr_t>(this)}).Append(".log");
    const std::string path = GetHomeDir() + std::string(name.Text());
    // The old file has to go first, because O_EXCL refuses a name that exists. With nothing
    // waiting, no file remains.
    unlink(path.c_str());
    if (lines.empty()) return;
    // The home directory may be "/tmp", and the requests are private.
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (file < 0 || write(file, lines.data(), lines.size()) != std::ssize(lines))
        logWarn("CWebServiceAccess::OnTimer, can't write ", path, " this=", this);
    if (file >= 0) close(file);
}

void CWebServiceAccess::OnTimer(CTimerWrapper*) {
    if (options_.dump && steadyNow() - lastDump_ >= 300s) {
        lastDump_ = steadyNow();
        Dump();
    }
    if (request_.IsBusy()) return CheckTimeLimit();
    // Ticks are counted only when there is nothing to send. The fifth closes the kept connection,
    // after up to 25 seconds with ticks 5 seconds apart; the kick after an answer counts as well.
    if (SendNext() || ++idleTicks_ < 5) return;
    idleTicks_ = 0;
    request_.Reset();
}

void CWebServiceAccess::OnResponse(int result, const std::string& answer) {
    // The message stays in current_ and the sink hears nothing; a later tick sends it again.
    if (result != RESULT_OK && options_.keepFailed) return;
    // Emptied before the sink is called, so that a message it adds isn't mistaken for the finished
    // one.
    const Request done = *std::exchange(current_, std::nullopt);
    if (done.kind == Kind::PathPost || done.kind == Kind::Get) request_.SetPath({});
    // The next request starts from the timer, once the request's own callback has returned.
    kickTimer_.Schedule(this, 0s, 1);
    if (!sink_) return;

    if (done.kind == Kind::Question && result == RESULT_OK) {
        const auto id = questionIdIn(answer);
        // An answer with status 200 but without an id still counts as a failure.
        return sink_->OnSubmitQuestionResult(id ? RESULT_OK : RESULT_FAILURE, id.value_or(""));
    }
    // Reports have no tag, and that of a GET is only its path, so the sink hears of neither.
    if (done.kind != Kind::Get && !done.tag.empty())
        sink_->OnPostMessageResult(result, done.tag, answer);
}
