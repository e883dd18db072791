#pragma once

#include <cstdint>
#include <string>

/// Where, and as whom, the chat history of records is asked for. One for the process.
struct ChatDownloadInfo {
    std::string url;
    uint64_t siteId = 0;
    uint64_t userId = 0;
};

int SetChatDownloadInfo(const std::string& url, uint64_t siteId, uint64_t userId);
const ChatDownloadInfo& GetChatDownloadInfo();
