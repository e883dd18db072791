#pragma once

#include <list>

#include "kit/base/http/IHttpClient.h"
#include "kit/base/http/IHttpGetFile.h"
#include "kit/base/thread/CTimerWrapper.h"

class CHttpGetFile : public CReferenceControlT<IHttpGetFile>,
                     private IHttpClientSink,
                     private CTimerWrapperSink {
public:
    ~CHttpGetFile() override;

    int Download(const std::string& url, IHttpGetFileSink* sink, const std::string& saveFile,
                 bool keepRetrying, bool restartOn404) override;
    int DownloadViaProxy(const std::string& url, const std::string& proxyUrl,
                         IHttpGetFileSink* sink, const std::string& saveFile, bool keepRetrying,
                         bool restartOn404) override;
    int GetProgress() const override;
    int Stop() override;
    CDataPackage* GetMemoryData() override { return IsInMemory() ? &memory_ : nullptr; }
    std::string GetUrlText(bool whole) const override;
    std::string GetSaveFile() const override { return request_.saveFile; }

private:
    struct Request {
        std::string url;
        std::string alternative; // when the first can't be reached
        IHttpGetFileSink* sink = nullptr;
        std::string saveFile;
        bool keepRetrying = false;
        bool restartOn404 = false;
    };

    int Start(Request request);
    int Connect();
    void SendRequest();
    bool TakeHead();
    bool TakeLength(bool continues);
    int SaveData(std::string_view data, bool last);
    void Restart();
    void TryAgain();
    void DiscardData();
    void Dropped(int reason);
    void End(int result);
    void DropClient();
    void RunQueue();
    void StartNext();
    void CheckForStall();

    bool IsInMemory() const { return request_.saveFile.empty(); }
    int64_t GetReceived() const { return stored_ + static_cast<int64_t>(unwritten_.size()); }

    void OnConnect(int result, IHttpClient* client) override;
    void OnReceive(CDataPackage& data, ITransport* client) override;
    void OnSend(ITransport*) override {}
    void OnDisconnect(int reason, ITransport* client) override;
    void OnTimer(CTimerWrapper* timer) override;

    Request request_; // the present download, or the last
    std::list<Request> queue_;
    bool busy_ = false;
    bool onAlternative_ = false;
    CSmartPointerT<IHttpClient> client_;

    int64_t stored_ = 0;    // bytes in the file or in memory, where the next range starts
    std::string unwritten_; // received, not in the file yet
    CDataPackage memory_;
    int64_t start_ = 0;     // bytes that were there before the first reply
    int64_t end_ = -1;      // bytes that there will be, when the server says so
    int64_t askedFrom_ = 0; // bytes that were there before the last request
    bool haveReply_ = false;
    bool expectStatus_ = false;
    bool canContinue_ = true;
    int stalls_ = 0;
    int setbacks_ = 0; // requests that left no more than there was
    CTimeValueWrapper lastData_{};

    CTimerWrapper reconnectTimer_;
    CTimerWrapper watchdogTimer_;
    CTimerWrapper queueTimer_;
};
