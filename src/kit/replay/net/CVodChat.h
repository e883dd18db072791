#pragma once

#include <ctime>
#include <string>

#include "kit/base/http/IHttpRequest.h"
#include "kit/replay/net/ChatDownloadInfo.h"

class TiXmlElement;
struct RecordHeader;

class IVodChatGetSink {
public:
    virtual ~IVodChatGetSink() = default;
    /// There is no such file when nothing was said. The call may destroy the fetcher.
    virtual void OnChatGetEnd(const std::string& path) = 0;
};

/// Asks the service, page by page, what was said during a class, and writes it as the record's
/// chat file.
class CVodChat final : private IHttpRequestSink {
public:
    /// Begins anew when it is busy. Nothing happens for a record that doesn't say when it was made.
    void Init(const std::string& confId, const std::string& path, const RecordHeader& record,
              IVodChatGetSink* sink);
    bool IsBusy() const { return bool(request_); }

private:
    bool SendRequest();
    void OnRequestEnd(int result, IHttpRequest* request, CDataPackage& data) override;
    bool TakePage(const std::string& reply); // true when another one is wanted
    bool TakeChats(const TiXmlElement& list);
    void Finish();

    ChatDownloadInfo service_;
    std::string confId_;
    std::string path_;
    std::time_t start_ = 0;
    std::time_t end_ = 0;
    IVodChatGetSink* sink_ = nullptr;
    CSmartPointerT<IHttpRequest> request_;
    int page_ = 1;
    std::string lastReply_; // of the service
    std::string chats_;     // the elements of the file
};
