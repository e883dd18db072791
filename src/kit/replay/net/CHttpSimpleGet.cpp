#include "kit/replay/net/CHttpSimpleGet.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <optional>

#include "kit/base/core/TextUtil.h"
#include "kit/base/files/WholeFile.h"
#include "kit/base/http/CHttpFactory.h"
#include "kit/base/http/Resuming.h"
#include "kit/base/thread/CThreadManager.h"

namespace {

constexpr size_t writeSize = 32 << 10;
constexpr auto versionEnding = ".version"; // of a file beside the one that isn't whole yet

/// By which one version of a resource is told from another. Empty and 0 where the server says
/// nothing.
struct Version {
    int64_t length = 0;
    std::string mark; // its date; machines that serve the same file may have an ETag each

    bool Differs(const Version& other) const {
        return (length > 0 && other.length > 0 && length != other.length) ||
               (!mark.empty() && !other.mark.empty() && mark != other.mark);
    }
};

Version versionIn(const IHttpClient& client, int status) {
    Version version;
    std::string length;
    client.GetResponseHeader("Content-Length", length);
    version.length = status == 200 ? leadingNumber(length) : contentRange(client).total;
    if (client.GetResponseHeader("Last-Modified", version.mark) != RESULT_OK)
        client.GetResponseHeader("ETag", version.mark);
    return version;
}

Version readVersion(const std::string& path) {
    const std::string text = readWholeFile(path).value_or("");
    std::string_view mark = text;
    const int64_t length = leadingNumber(takeLine(mark));
    return {length, std::string(mark)};
}

/// A server that is busy, or one on the way that can't reach it, says nothing of the file.
Fetched meaningOf(int httpStatus) {
    constexpr int notFound = 404, timeout = 408, gone = 410, tooManyRequests = 429;
    if (httpStatus == notFound || httpStatus == gone) return Fetched::Missing;
    const bool isBusy = httpStatus == timeout || httpStatus == tooManyRequests;
    return httpStatus >= 400 && httpStatus < 500 && !isBusy ? Fetched::Refused : Fetched::Unfit;
}

/// Whether the text has a mark of an index, a file beside it or a play list. No web page has one.
bool isOfRecord(std::string_view text) {
    constexpr std::string_view marks[] = {"<conf", "<module", "<command", "<chat", "#EXT"};
    return std::ranges::any_of(marks, [text](auto mark) { return text.find(mark) != text.npos; });
}

} // namespace

/// One request. It lives on the network thread, but for `owner_`, which is the user thread's.
class CHttpSimpleGet::CTransfer final : public CReferenceControlT<>, private IHttpClientSink {
public:
    CTransfer(CHttpSimpleGet* getter, const RemoteFile& file)
        : owner_(getter),
          // The time keeps caches on the way from answering.
          m_strURL(file.url + "?time=" + std::to_string(GetTickCount())),
          file_(file.path),
          isPlain_(file.isPlain),
          versionFile_(file_ + versionEnding),
          had_(fileSize(file_)) {}

    void Begin() {
        network_->GetMsgQueue()->Post([self = CSmartPointerT(this)] { self->Connect(); });
    }

    bool Abandon() {
        owner_ = nullptr;
        network_->GetMsgQueue()->Send([this] {
            Disconnect();
            SaveData(false);
        });
        return m_dwRecved > had_;
    }

    CTimeValueWrapper Silence() const { return steadyNow() - lastReceived_.load(); }

private:
    void Connect() {
        Disconnect();
        m_strBuffer.clear();
        CSmartPointerT<CHttpUrl> url;
        auto& factory = CHttpFactory::Instance();
        if (factory.CreateHttpUrl(url, m_strURL) != RESULT_OK) return End(Fetched::Missing);
        int result = factory.CreateHttpClient(m_httpclient, url, 0);
        if (result == RESULT_OK) result = m_httpclient->AsyncOpen(this);
        if (result != RESULT_OK) End(Fetched::Nothing);
    }

    void OnConnect(int result, IHttpClient*) override {
        if (result != RESULT_OK) return End(Fetched::Nothing);
        tune<uint8_t>(*m_httpclient, HTTP_OPT_NO_CONTENT_LENGTH, true);
        tune<uint8_t>(*m_httpclient, HTTP_OPT_RESPONSE_IN_PARTS, true);
        // After a redirect the same client sends again, and would join a second range to the first.
        m_httpclient->SetRequestHeader("RANGE", "");
        if (asksForRest_)
            m_httpclient->SetRequestHeader("RANGE", "bytes=" + std::to_string(had_) + "-");
        CDataPackage noBody;
        if (m_httpclient->SendData(noBody) != RESULT_OK) End(Fetched::Nothing);
    }

    void OnReceive(CDataPackage& data, ITransport*) override {
        lastReceived_ = steadyNow();
        data.VisitUnread([this](std::string_view piece) { m_strBuffer.append(piece); });
        const bool ended = getFlag(*m_httpclient, HTTP_OPT_RESPONSE_ENDED);
        if (!isFile_) {
            const auto verdict = Judge(ended);
            if (!verdict) return;
            if (verdict != Fetched::Part) return End(*verdict);
            isFile_ = true;
        }

        const int64_t received = m_dwRecved + std::ssize(m_strBuffer);
        const bool whole = version_.length > 0 ? received >= version_.length : ended;
        if (!whole && !ended && m_strBuffer.size() < writeSize) return;
        if (!SaveData(whole)) return End(Fetched::NoRoom);
        if (whole || ended) End(whole ? Fetched::Whole : Progress());
    }

    /// What the answer is: Part when its body belongs into the file, otherwise how the request
    /// ends. Nothing while that can't be told yet; until then the file isn't touched.
    std::optional<Fetched> Judge(bool ended) {
        int status = 0;
        m_httpclient->GetResponseStatus(status);
        const ContentRange range = contentRange(*m_httpclient);
        version_ = versionIn(*m_httpclient, status);
        const bool isOther = had_ > 0 && version_.Differs(readVersion(versionFile_));
        if (status == 206 && range.first == had_ && !isOther) return Fetched::Part;
        if (status == 416 && range.total == had_ && !isOther) return Fetched::Whole;
        if (asksForRest_ && (status == 206 || status == 416)) {
            // Only its start shows whether an answer is this file at all, so all is asked for.
            asksForRest_ = false;
            Connect();
            return {};
        }
        if (status != 200) return meaningOf(status);

        if (ended && m_strBuffer.empty() && !isPlain_) return Fetched::Empty;
        if (!isPlain_ && isText(m_strBuffer) && !isOfRecord(m_strBuffer)) {
            if (ended || m_strBuffer.size() >= writeSize) return Fetched::Unfit;
            return {};
        }
        // The file is emptied, not removed: who has it open finds the real bytes there later.
        if (had_ > 0 && truncate(file_.c_str(), 0) != 0) return Fetched::NoRoom;
        m_dwRecved = 0;
        return isOther ? Fetched::Changed : Fetched::Part;
    }

    void OnSend(ITransport*) override {}

    void OnDisconnect(int reason, ITransport*) override {
        logInfo("CHttpSimpleGet::OnDisconnect, inReason=", reason, ", m_dwRecved=", m_dwRecved,
                ",m_strURL=", loggableUrl(m_strURL));
        End(SaveData(false) ? Progress() : Fetched::NoRoom);
    }

    Fetched Progress() const { return m_dwRecved > had_ ? Fetched::Part : Fetched::Nothing; }

    void Disconnect() {
        if (const auto client = std::exchange(m_httpclient, nullptr)) client->Disconnect(RESULT_OK);
    }

    /// False when the disk doesn't take all.
    bool SaveData(bool whole) {
        if (!isFile_ || (m_strBuffer.empty() && !whole)) return true;
        makeFoldersFor(file_);
        if (m_dwRecved == 0 && !whole)
            writeWholeFile(versionFile_, std::to_string(version_.length) + '\n' + version_.mark);
        const int file = openForAppending(file_);
        const int64_t written = file < 0 ? 0 : writeWhole(file, m_strBuffer);
        const bool saved = file >= 0 && close(file) == 0 && written == std::ssize(m_strBuffer);
        if (!saved)
            logInfo("CHttpSimpleGet::SaveData, can't write the file:", file_, ", errorno =", errno);
        m_dwRecved += written;
        m_strBuffer.clear();
        return saved;
    }

    void End(Fetched what) {
        Disconnect();
        if (what == Fetched::Whole) std::remove(versionFile_.c_str());
        user_->GetMsgQueue()->Post([self = CSmartPointerT(this), what] {
            CHttpSimpleGet* getter = self->owner_;
            if (!getter) return;
            // Waiting for the network thread to leave this object lets it end on either thread.
            getter->Destroy();
            getter->m_pSink->OnEnd(what, *getter);
        });
    }

    CHttpSimpleGet* owner_;
    const CSmartPointerT<CThreadWrapper> user_ = CThreadManager::GetCurrentThread();
    const CSmartPointerT<CThreadWrapper> network_ =
        CThreadManager::Instance()->GetDefaultNetworkThread();
    const std::string m_strURL;
    const std::string file_;
    const bool isPlain_;
    const std::string versionFile_; // beside it, for who goes on later
    const int64_t had_;             // bytes in the file before

    CSmartPointerT<IHttpClient> m_httpclient;
    bool asksForRest_ = had_ > 0;
    bool isFile_ = false; // what comes belongs into the file
    Version version_;
    std::string m_strBuffer;
    int64_t m_dwRecved = had_; // bytes in the file, with the new ones
    std::atomic<CTimeValueWrapper> lastReceived_ = steadyNow();
};

CHttpSimpleGet::CHttpSimpleGet() = default;
CHttpSimpleGet::~CHttpSimpleGet() { Destroy(); }

void CHttpSimpleGet::Init(const RemoteFile& file, IHttpSimpleGetSink* sink) {
    Destroy();
    logInfo("CHttpSimpleGet::Init, strSaveFile=", file.path, ", strURL1=", loggableUrl(file.url));
    m_pSink = sink;
    m_strSaveFile = file.path;
    transfer_ = makeCounted<CTransfer>(this, file);
    transfer_->Begin();
}

bool CHttpSimpleGet::Destroy() {
    const auto transfer = std::exchange(transfer_, nullptr);
    return transfer && transfer->Abandon();
}

CTimeValueWrapper CHttpSimpleGet::GetSilence() const {
    return transfer_ ? transfer_->Silence() : 0s;
}

void removeFetched(const std::string& saveFile) {
    if (saveFile.empty()) return; // or a stranger's ".version" would go
    std::remove(saveFile.c_str());
    std::remove((saveFile + versionEnding).c_str());
}

int percentOfFile(const std::string& saveFile) {
    const int64_t length = readVersion(saveFile + versionEnding).length;
    return length > 0 ? static_cast<int>(fileSize(saveFile) * 100 / length) : 0;
}
