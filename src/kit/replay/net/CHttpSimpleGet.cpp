#include "kit/replay/net/CHttpSimpleGet.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>

#include "kit/base/core/TextUtil.h"
#include "kit/base/files/WholeFile.h"
#include "kit/base/http/CHttpFactory.h"
#include "kit/base/http/Resuming.h"
#include "kit/base/thread/CThreadManager.h"
#include "kit/base/thread/CTimerWrapper.h"

namespace {

constexpr auto restartDelay = 100ms;
constexpr auto watchInterval = 30s;
constexpr uint32_t silenceLimit = 60'000; // ms
constexpr size_t writeSize = 32 << 10;
constexpr size_t mostUnwritten = 1 << 20; // beyond this the disk is taken to be full for good
constexpr uint64_t unknown = UINT64_MAX;

bool prepareFile(const std::string& path, bool append) {
    makeFoldersFor(path);
    const int file = openForAppending(path, append ? 0 : O_TRUNC);
    return file >= 0 && close(file) == 0;
}

/// Of the whole resource, as the head of a reply names it.
uint64_t lengthIn(const IHttpClient& client, bool continues) {
    if (continues) return static_cast<uint64_t>(contentRange(client).total);
    std::string length;
    if (client.GetResponseHeader("Content-Length", length) != RESULT_OK) return unknown;
    return leadingUnsigned(length);
}

constexpr auto onlyLength = "length ";

/// By which a server knows whether the resource is still the same. Where it names nothing of that,
/// we see by the length that it isn't.
std::string versionIn(const IHttpClient& client, uint64_t length) {
    std::string version;
    client.GetResponseHeader("ETag", version);
    if (version.empty() || version.starts_with("W/"))
        client.GetResponseHeader("Last-Modified", version = {});
    if (version.empty() && length != unknown) version = onlyLength + std::to_string(length);
    return version;
}

bool isChange(const std::string& known, const std::string& now) {
    const bool comparable = !known.empty() && !now.empty() &&
                            known.starts_with(onlyLength) == now.starts_with(onlyLength);
    return comparable && known != now;
}

} // namespace

bool isRefusal(int httpStatus) {
    constexpr int timeout = 408, tooManyRequests = 429;
    return httpStatus >= 400 && httpStatus < 500 && httpStatus != timeout &&
           httpStatus != tooManyRequests;
}

/// One request. It lives on the network thread, but for `owner_`, which is the user thread's.
class CHttpSimpleGet::CTransfer final : public CReferenceControlT<>,
                                        private IHttpClientSink,
                                        private CTimerWrapperSink {
public:
    CTransfer(CHttpSimpleGet* getter, std::string url, std::string file, bool force, bool append)
        : owner_(getter),
          m_strURL(std::move(url)),
          file_(std::move(file)),
          versionFile_(append ? file_ + ".version" : ""),
          m_bForce2Get(force),
          version_(readWholeFile(versionFile_).value_or("")),
          m_dwRecved(fileSize(file_)) {}

    void Begin() {
        network_->GetMsgQueue()->Post([self = CSmartPointerT(this)] { self->Connect(); });
    }

    void Abandon() {
        owner_ = nullptr;
        network_->GetMsgQueue()->Send([this] {
            Disconnect();
            SaveData();
        });
    }

    int Percent() const {
        const uint64_t length = m_dwLength;
        if (length == 0 || length == unknown) return 0;
        return static_cast<int>(std::min<uint64_t>(m_dwRecved, length) * 100 / length);
    }

private:
    using Slot = void (IHttpSimpleGetSink::*)(int, CHttpSimpleGet&);

    void Connect() {
        m_nStatus = 0;
        CSmartPointerT<CHttpUrl> url;
        auto& factory = CHttpFactory::Instance();
        int result = factory.CreateHttpUrl(url, m_strURL);
        if (result == RESULT_OK) result = factory.CreateHttpClient(m_httpclient, url, 0);
        if (result == RESULT_OK) result = m_httpclient->AsyncOpen(this);
        if (result != RESULT_OK) OnConnect(result, nullptr);
    }

    void OnConnect(int result, IHttpClient*) override {
        if (result != RESULT_OK) {
            logWarn("CHttpSimpleGet::OnConnect, can't create connec, inResult=", result);
            if (m_bForce2Get) return Restart();
            return Fail(begun_ ? RESULT_FAILURE : result);
        }
        tune<uint8_t>(*m_httpclient, HTTP_OPT_NO_CONTENT_LENGTH, true);
        tune<uint8_t>(*m_httpclient, HTTP_OPT_RESPONSE_IN_PARTS, true);
        // A redirect comes here with the same client, which would join the values.
        for (const char* name : {"RANGE", "If-Range"}) m_httpclient->SetRequestHeader(name, "");
        if (m_dwRecved != 0) {
            m_httpclient->SetRequestHeader("RANGE", "bytes=" + std::to_string(m_dwRecved) + "-");
            if (!version_.starts_with(onlyLength))
                m_httpclient->SetRequestHeader("If-Range", version_);
        }
        m_bWaitHeader = true;
        m_dwLastRecvTick = GetTickCount();
        m_watchTimer.Schedule(this, watchInterval);
        CDataPackage noBody;
        if (const int sent = m_httpclient->SendData(noBody); sent != RESULT_OK)
            OnDisconnect(sent, nullptr);
    }

    void OnReceive(CDataPackage& data, ITransport*) override {
        m_dwLastRecvTick = GetTickCount();
        if (std::exchange(m_bWaitHeader, false) && !ReadHead()) return;
        data.VisitUnread([this](std::string_view piece) {
            m_strBuffer.append(piece);
            m_dwRecved += piece.size();
        });

        const bool ended = getFlag(*m_httpclient, HTTP_OPT_RESPONSE_ENDED);
        if (m_dwRecved >= m_dwLength || (ended && m_dwLength == unknown)) {
            Disconnect();
            const bool saved = SaveData();
            if (saved) std::remove(versionFile_.c_str());
            return Callback(&IHttpSimpleGetSink::OnEnd, saved ? RESULT_OK : RESULT_FAILURE);
        }
        if (ended) return Restart(); // the server has chosen to send only a part
        if (m_strBuffer.size() >= writeSize && !SaveData() && m_strBuffer.size() > mostUnwritten)
            Fail(RESULT_FAILURE);
    }

    /// False when the body is of no use.
    bool ReadHead() {
        m_httpclient->GetResponseStatus(m_nStatus);
        const bool isBody = m_nStatus == 200 || m_nStatus == 206;
        const uint64_t length = lengthIn(*m_httpclient, m_nStatus == 206);
        const std::string version = isBody ? versionIn(*m_httpclient, length) : "";
        const bool isOther = m_dwRecved != 0 && isChange(version_, version);
        changed_ |= isOther;
        const bool continues = m_nStatus == 206 && !isOther &&
                               std::cmp_equal(contentRange(*m_httpclient).first, m_dwRecved.load());
        if (m_nStatus != 200 && !continues) {
            logInfo("CHttpSimpleGet::OnReceive, get wrong status, nStatus=", m_nStatus);
            const bool rangeRefused = m_dwRecved != 0 && (m_nStatus == 416 || m_nStatus == 206);
            if (rangeRefused && Forget()) Restart();
            else Refused();
            return false;
        }
        if (!continues && m_dwRecved != 0 && !Forget()) {
            Refused();
            return false;
        }
        m_dwLength = length;
        if (version != version_ && (!continues || !version.empty()))
            writeWholeFile(versionFile_, version_ = version);
        if (!std::exchange(begun_, true) || changed_)
            Callback(&IHttpSimpleGetSink::OnInit, RESULT_OK);
        return true;
    }

    void OnSend(ITransport*) override {}

    void OnDisconnect(int reason, ITransport*) override {
        logInfo("CHttpSimpleGet::OnDisconnect, inReason=", reason,
                ", m_dwRecved=", m_dwRecved.load(), ",m_strURL=", loggableUrl(m_strURL));
        if (begun_ || m_bForce2Get) Restart();
        else Fail(reason);
    }

    void OnTimer(CTimerWrapper* timer) override {
        if (timer == &m_restartTimer) return Connect();
        if (GetTickCount() - m_dwLastRecvTick < silenceLimit) return;
        logInfo("CHttpSimpleGet::OnTimer, too long don't get data, some wrong, re-connect");
        OnDisconnect(RESULT_TIMEOUT, nullptr);
    }

    void Restart() {
        Disconnect();
        SaveData();
        m_restartTimer.Schedule(this, restartDelay, 1);
    }

    void Refused() {
        begun_ = false;
        Fail(RESULT_FAILURE);
    }

    void Fail(int result) {
        Disconnect();
        if (m_dwRecved == 0) std::remove(file_.c_str());
        Callback(begun_ ? &IHttpSimpleGetSink::OnEnd : &IHttpSimpleGetSink::OnInit, result);
    }

    void Disconnect() {
        m_watchTimer.Detach();
        m_restartTimer.Detach();
        if (const auto client = std::exchange(m_httpclient, nullptr)) client->Disconnect(RESULT_OK);
    }

    /// The resource comes from its start again.
    bool Forget() {
        m_strBuffer.clear();
        m_dwRecved = 0;
        return prepareFile(file_, false);
    }

    /// What the disk doesn't take is kept for the next time.
    bool SaveData() {
        if (m_strBuffer.empty()) return true;
        const int file = openForAppending(file_);
        if (file >= 0) m_strBuffer.erase(0, writeWhole(file, m_strBuffer));
        if (!m_strBuffer.empty())
            logInfo("CHttpSimpleGet::SaveData, can't write the file:", file_, ", errorno =", errno);
        if (file >= 0) close(file);
        return m_strBuffer.empty();
    }

    void Callback(Slot slot, int result) {
        const bool last = slot == &IHttpSimpleGetSink::OnEnd || result != RESULT_OK;
        user_->GetMsgQueue()->Post([self = CSmartPointerT(this), slot, result, last,
                                    status = m_nStatus, changed = std::exchange(changed_, false)] {
            CHttpSimpleGet* getter = self->owner_;
            if (!getter) return;
            // Waiting for the network thread to leave this object lets it end on either thread.
            if (last) getter->Destroy();
            getter->m_nStatus = status;
            getter->changed_ = changed;
            if (getter->m_pSink) (getter->m_pSink->*slot)(result, *getter);
        });
    }

    CHttpSimpleGet* owner_;
    const CSmartPointerT<CThreadWrapper> user_ = CThreadManager::GetCurrentThread();
    const CSmartPointerT<CThreadWrapper> network_ =
        CThreadManager::Instance()->GetDefaultNetworkThread();
    const std::string m_strURL;
    const std::string file_;
    const std::string versionFile_; // beside it, for who goes on later
    const bool m_bForce2Get;

    CSmartPointerT<IHttpClient> m_httpclient;
    CTimerWrapper m_restartTimer;
    CTimerWrapper m_watchTimer;
    std::string version_; // of the resource
    std::string m_strBuffer;
    std::atomic<uint64_t> m_dwRecved; // in the file and in the buffer
    std::atomic<uint64_t> m_dwLength{unknown};
    bool m_bWaitHeader = false;
    bool begun_ = false; // the sink was told that data follows
    bool changed_ = false;
    int m_nStatus = 0;
    uint32_t m_dwLastRecvTick = 0;
};

CHttpSimpleGet::CHttpSimpleGet() = default;
CHttpSimpleGet::~CHttpSimpleGet() { Destroy(); }

int CHttpSimpleGet::Init(const std::string& url, const std::string& saveFile,
                         IHttpSimpleGetSink* sink, bool force, bool append) {
    if (transfer_) return assertFailed("!m_url.Get()", RESULT_NOT_INITIALIZED);
    if (url.empty()) return assertFailed("strURL1.length() > 0", RESULT_INVALID_ARGUMENT);
    logInfo("CHttpSimpleGet::Init, strSaveFile=", saveFile, ", strURL1=", loggableUrl(url),
            ",bforce2Get=", force);

    // The time keeps caches on the way from answering.
    std::string request = url + "?time=" + std::to_string(GetTickCount());
    if (!makeCounted<CHttpUrl>()->Initialize(request)) {
        logWarn("CHttpSimpleGet::Init, wrong url, strURL=", loggableUrl(url));
        return RESULT_INVALID_ARGUMENT;
    }
    if (!prepareFile(saveFile, append)) {
        logWarn("CHttpSimpleGet::Init, can't open, strSaveFile=", saveFile);
        return RESULT_FAILURE;
    }
    m_pSink = sink;
    m_strSaveFile = saveFile;
    transfer_ = makeCounted<CTransfer>(this, std::move(request), saveFile, force, append);
    transfer_->Begin();
    return RESULT_OK;
}

void CHttpSimpleGet::Destroy() {
    if (const auto transfer = std::exchange(transfer_, nullptr)) transfer->Abandon();
}

int CHttpSimpleGet::GetPercent() const { return transfer_ ? transfer_->Percent() : 0; }
