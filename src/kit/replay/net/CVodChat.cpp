/*
 * Fetches the chat of a class from the service and turns it into the record's chat file. Init
 * posts for page 1; OnRequestEnd has TakePage and TakeChats append each reply to chats_, and posts
 * for the next page until one brings nothing new or a limit is reached. Finish then writes what
 * has been gathered and tells the sink. A failed request ends the paging too, so the chats of
 * earlier pages are kept.
 */
#include "kit/replay/net/CVodChat.h"

#include <optional>

#include "kit/base/core/TextUtil.h"
#include "kit/base/core/Xml.h"
#include "kit/base/files/WholeFile.h"
#include "kit/base/http/CNetHttpRequest.h"
#include "kit/replay/index/CXmlReader.h"

namespace {

constexpr int retries = 10;
// Compared in bytes after a page has been added, so the text may pass 32 MiB by up to one page.
constexpr size_t longestHistory = 32 << 20;

/// The service counts the seconds of the local calendar as if it were UTC.
std::time_t fromServiceTime(const char* text) {
    // gmtime_r undoes the service's reckoning and mktime reads the same calendar as local time: at
    // UTC+8, 28800 becomes 08:00 and then 0.
    const std::time_t seconds = leadingNumber(text);
    std::tm calendar{};
    return gmtime_r(&seconds, &calendar) ? std::mktime(&calendar) : 0;
}

} // namespace

void CVodChat::Init(const std::string& confId, const std::string& path, const RecordHeader& record,
                    IVodChatGetSink* sink) {
    if (record.startTime == 0 || record.endTime == 0) return;
    service_ = GetChatDownloadInfo();
    logInfo("CVodChat::Init strURL=", loggableUrl(service_.url), " strID=", confId,
            " llUserID=", service_.userId, " llSiteID=", service_.siteId);
    confId_ = confId;
    path_ = path;
    start_ = record.startTime;
    end_ = record.endTime;
    sink_ = sink;
    page_ = 1;
    chats_.clear();
    lastReply_.clear();
    request_ = CNetHttpRequest::Create();
    if (!SendRequest()) request_.reset();
}

bool CVodChat::SendRequest() {
    const std::string body =
        R"(<?xml version="1.0" encoding="utf-8"?><chatHistory live="false" confid=")" +
        xmlEscape(confId_) + "\" userid=\"" + std::to_string(service_.userId) + "\" siteid=\"" +
        std::to_string(service_.siteId) + "\" page=\"" + std::to_string(page_) + "\"/>";
    return request_->Post(service_.url, CDataPackage::Copy(body), this, retries) == RESULT_OK;
}

void CVodChat::OnRequestEnd(int result, IHttpRequest*, CDataPackage& data) {
    logInfo("CVodChat::OnRequestEnd rv=", result, " data len=", data.GetPackageLength());
    ++page_;
    std::string reply = data.FlattenPackage();
    // Some services answer with their last page for ever.
    const bool isNews = result == RESULT_OK && reply != lastReply_;
    const bool more = isNews && TakePage(reply);
    lastReply_ = std::move(reply);
    if (!more || chats_.size() > longestHistory || !SendRequest()) Finish();
}

bool CVodChat::TakePage(const std::string& reply) {
    const auto root = xml::parse(reply);
    const bool expected = root && root->ValueStr() == "chatHistoryResponse";
    const auto* list = expected ? xml::child(root.get(), "chatlist") : nullptr;
    if (!list) {
        logWarn("CVodChat::OnRequestEnd,wrong info=", reply);
        return false;
    }
    const char* more = list->Attribute("more");
    // TakeChats comes first, so the page's chats are kept even if it is the last. Without the
    // attribute another page is asked for.
    return TakeChats(*list) && (!more || equalWithoutCase(more, "true"));
}

/// Chats are shown in groups: the first, those within a second of it, and the next one after that.
bool CVodChat::TakeChats(const TiXmlElement& list) {
    constexpr auto closing = "</chat>\n";
    std::optional<std::time_t> groupLimit;
    const auto* chat = list.FirstChildElement("chat");
    const bool any = chat;
    for (; chat; chat = chat->NextSiblingElement("chat")) {
        const char* stamp = chat->Attribute("time");
        const char* sender = chat->Attribute("sender");
        const char* senderId = chat->Attribute("senderId");
        const std::string words = xml::text(chat);
        const std::time_t time = stamp ? fromServiceTime(stamp) : 0;
        // Leaves chat set, which the return below takes for the end of the record: no further page
        // is wanted.
        if (time > end_) break;
        if (time < start_ || !sender || !senderId || words.empty()) continue;

        if (!groupLimit) {
            chats_ += "<chat timestamp=\"" + std::to_string(time - start_) + "\">";
            groupLimit = time + 1;
        }
        chats_ += R"(<ems type="chat" group="1" sender=")" + xmlEscape(sender) + "\" senderId=\"" +
                  xmlEscape(senderId) + "\">" + xmlCData(words) + "</ems>";
        // With chats at 100, 101, 102 and 103, the first sets the limit to 101, 102 still joins
        // and closes the group, and 103 opens the next.
        if (time <= *groupLimit) continue;
        chats_ += closing;
        groupLimit.reset();
    }
    if (groupLimit) chats_ += closing;
    return any && !chat;
}

void CVodChat::Finish() {
    request_.reset();
    lastReply_.clear();
    const std::string start = R"(<?xml version="1.0" encoding="utf-8" ?><module name="chat">)";
    const std::string chats = std::exchange(chats_, {});
    if (!chats.empty() && !writeWholeFile(path_, start + chats + "</module>"))
        logWarn("CVodChat::Finish, can't write the file:", path_);
    // The copy outlives path_, as the sink may destroy this object; request_ is already reset, so
    // the sink finds the fetcher idle.
    sink_->OnChatGetEnd(std::string(path_));
}
