/*
 * Holds the process's one set of service address, site and user, made on first use; setting it
 * replaces the whole, which references handed out earlier then show as well.
 */
#include "kit/replay/net/ChatDownloadInfo.h"

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/ResultCodes.h"
#include "kit/base/http/CHttpUrl.h"

namespace {

ChatDownloadInfo& information() {
    static ChatDownloadInfo one;
    return one;
}

} // namespace

int SetChatDownloadInfo(const std::string& url, uint64_t siteId, uint64_t userId) {
    logInfo("SetChatDownloadInfo,strURL_", loggableUrl(url), ",llSiteID=", siteId,
            ",llUserID=", userId);
    information() = {url, siteId, userId};
    return RESULT_OK;
}

const ChatDownloadInfo& GetChatDownloadInfo() { return information(); }
