#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/ResultCodes.h"
#include "kit/base/core/TextUtil.h"
#include "kit/base/http/CHttpChunkedDataDecoder.h"
#include "kit/base/http/CHttpHeaderMgr.h"

/// Takes a reply apart that arrives cut anywhere.
template <class HeaderMgr>
class CHttpParserT {
public:
    explicit CHttpParserT(HeaderMgr& headers) : headers_(headers) {}

    /// The three flags hold for every reply until they are set again.
    bool m_noBody = false;        // as to HEAD
    bool opensTunnel = false;     // as to CONNECT: what follows a success is no body
    bool m_bPartCallback = false; // hand the body over as it comes, and collect nothing

    void Reset();

    /// Reads from the front of `input`. RESULT_OK: the reply is complete or, in parts, its head or
    /// more of its body is there; RESULT_NO_ROOM: more bytes are needed; anything else: this is no
    /// reply.
    int Parse(std::string_view& input);

    /// The peer ended its sending: true when this completes the reply.
    bool End();

    bool HaveHead() const { return contentSetUp_; }
    bool IsFinished() const { return finished_; }
    bool IsUntilClose() const { return contentSetUp_ && !decoder_ && contentLength_ < 0; }

    /// The whole body, or what came of it since the last call. `input` of the last Parse must
    /// still be there.
    std::string_view TakeBody(std::string& keeper);

private:
    // The limits are far above any head, any answer that is wanted in one piece, and any file.
    static constexpr size_t headLimit = size_t{64} << 10;
    static constexpr uint64_t bodyLimit = uint64_t{256} << 20;
    static constexpr uint64_t fileLimit = uint64_t{1} << 50;

    int ParseHead(std::string_view& input);
    int HandleContent(std::string_view& input);
    bool SetUpContent();
    uint64_t BodyLimit() const { return m_bPartCallback ? fileLimit : bodyLimit; }

    HeaderMgr& headers_;
    std::string line_;
    size_t headSize_ = 0;
    std::optional<CHttpChunkedDataDecoder> decoder_;
    bool contentSetUp_ = false;
    bool finished_ = false;
    int64_t contentLength_ = -1; // -1 when the body ends with its last chunk or the connection
    int64_t contentRead_ = 0;
    std::string body_;
    std::string_view piece_; // of the last input, when nothing had to be taken out of it
};

template <class HeaderMgr>
void CHttpParserT<HeaderMgr>::Reset() {
    headers_.Reset();
    line_.clear();
    headSize_ = 0;
    decoder_.reset();
    contentSetUp_ = finished_ = false;
    contentLength_ = -1;
    contentRead_ = 0;
    body_.clear();
    piece_ = {};
}

template <class HeaderMgr>
int CHttpParserT<HeaderMgr>::Parse(std::string_view& input) {
    if (contentSetUp_) return HandleContent(input);
    if (const int result = ParseHead(input); result != RESULT_OK) return result;
    if (!SetUpContent()) return RESULT_FAILURE;
    const int result = HandleContent(input);
    return result == RESULT_NO_ROOM && m_bPartCallback ? RESULT_OK : result;
}

template <class HeaderMgr>
int CHttpParserT<HeaderMgr>::ParseHead(std::string_view& input) {
    while (!input.empty()) {
        const auto lineEnd = input.find('\n');
        const auto part = input.substr(0, lineEnd == input.npos ? input.size() : lineEnd + 1);
        line_.append(part);
        input.remove_prefix(part.size());
        headSize_ += part.size();
        if (headSize_ > headLimit) return RESULT_FAILURE;
        if (!line_.ends_with('\n')) return RESULT_NO_ROOM;
        if (!line_.ends_with("\r\n")) {
            logError("CHttpParserT::ParseHead, not \\r\\n,pszBuf=", line_);
            return RESULT_FAILURE;
        }
        if (!headers_.ParseLine(line_)) return RESULT_FAILURE;
        line_.clear();
        if (!headers_.HaveAllHeaders()) continue;
        // "100 Continue" and its like announce the reply that counts.
        if (headers_.status / 100 != 1 || headers_.status == 101) return RESULT_OK;
        headers_.Reset();
    }
    return RESULT_NO_ROOM;
}

template <class HeaderMgr>
bool CHttpParserT<HeaderMgr>::SetUpContent() {
    static const auto transferEncoding = httpAtom("Transfer-Encoding");
    static const auto contentLength = httpAtom("Content-Length");
    contentSetUp_ = true;
    if (m_noBody || !headers_.MayHaveBody() || (opensTunnel && headers_.status / 100 == 2)) {
        contentLength_ = 0;
        return true;
    }
    const auto* encoding = headers_.GetHeader(transferEncoding);
    if (encoding && !equalWithoutCase(*encoding, "identity")) {
        // Any other coding would be taken for the body.
        if (!equalWithoutCase(*encoding, "chunked")) return false;
        headers_.SetHeader(contentLength, {}); // the chunks count, whatever it says
        decoder_.emplace();
    }
    contentLength_ = headers_.GetContentLength();
    return contentLength_ < 0 || static_cast<uint64_t>(contentLength_) <= BodyLimit();
}

template <class HeaderMgr>
int CHttpParserT<HeaderMgr>::HandleContent(std::string_view& input) {
    if (decoder_) {
        if (!decoder_->HandleChunkedContent(input, body_, BodyLimit())) return RESULT_FAILURE;
        finished_ = decoder_->IsDone();
    } else {
        const auto wanted = contentLength_ < 0 ? input.npos : contentLength_ - contentRead_;
        piece_ = input.substr(0, wanted);
        input.remove_prefix(piece_.size());
        contentRead_ += piece_.size();
        finished_ = contentRead_ == contentLength_;
        if (!input.empty())
            logWarn("CHttpParserT::HandleContent, m_contentRead=", contentRead_ + input.size(),
                    " > m_contentLength=", contentLength_);
        if (!m_bPartCallback) {
            if (contentRead_ > static_cast<int64_t>(bodyLimit)) return RESULT_FAILURE;
            body_.append(std::exchange(piece_, {}));
        }
    }
    const bool havePart = m_bPartCallback && (!piece_.empty() || !body_.empty());
    return finished_ || havePart ? RESULT_OK : RESULT_NO_ROOM;
}

template <class HeaderMgr>
bool CHttpParserT<HeaderMgr>::End() {
    finished_ = finished_ || IsUntilClose();
    return finished_;
}

template <class HeaderMgr>
std::string_view CHttpParserT<HeaderMgr>::TakeBody(std::string& keeper) {
    if (!piece_.empty()) return std::exchange(piece_, {});
    keeper = std::exchange(body_, {});
    return keeper;
}
