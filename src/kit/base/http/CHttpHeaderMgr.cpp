#include "kit/base/http/CHttpHeaderMgr.h"

#include <algorithm>
#include <charconv>
#include <span>

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/TextUtil.h"
#include "kit/base/http/CHttpUrl.h"

namespace {

const HttpAtom contentLength = httpAtom("Content-Length");

// Plain arrays, as the network thread may still read a head while the process ends.
const HttpAtom withOneValue[] = {httpAtom("Content-Type"),
                                 httpAtom("Accept-Charset"),
                                 httpAtom("Content-Length"),
                                 httpAtom("User-Agent"),
                                 httpAtom("Referer"),
                                 httpAtom("Host"),
                                 httpAtom("Authorization"),
                                 httpAtom("Proxy-Authorization"),
                                 httpAtom("If-Modified-Since"),
                                 httpAtom("If-Unmodified-Since"),
                                 httpAtom("From"),
                                 httpAtom("Location"),
                                 httpAtom("Max-Forwards"),
                                 httpAtom("Last-Modified"),
                                 httpAtom("Etag"),
                                 httpAtom("Expires")};
const HttpAtom withValuesInLines[] = {httpAtom("Set-Cookie"), httpAtom("WWW-Authenticate"),
                                      httpAtom("Proxy-Authenticate")};

bool isAmong(std::span<const HttpAtom> names, HttpAtom name) {
    return std::ranges::find(names, name) != names.end();
}

// Digits only: a sign, or more than fits, is no length.
bool isLength(std::string_view text) {
    int64_t length = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), length);
    return error == std::errc() && end == text.data() + text.size() && length >= 0 &&
           !text.starts_with('-');
}

} // namespace

void CHttpHeaderMgr::Reset() {
    headers_.clear();
    haveAllHeaders_ = haveFirstLine_ = false;
}

bool CHttpHeaderMgr::ParseLine(std::string_view line) {
    if (haveAllHeaders_) return assertFailed("!m_haveAllHeaders", true);
    if (line.ends_with("\r\n")) {
        line.remove_suffix(2);
    } else {
        if (line.size() < 2) return false;
        logError("CHttpHeaderMgr::ParseLine, not a line. line=", line);
    }
    if (!line.empty()) {
        if (haveFirstLine_) return ParseHeaderLine(line);
        haveFirstLine_ = ParseFirstLine_t(line);
        return haveFirstLine_;
    }
    if (!haveFirstLine_) {
        logError("CHttpHeaderMgr::ParseLine, no first line!,inLine=", line);
        return false;
    }
    if (checkLength_) {
        const int64_t length = GetContentLength();
        if (length < 0 || length > lengthLimit) {
            logWarn("CHttpHeaderMgr::ParseLine, content too long! length=", length,
                    " max=", lengthLimit);
            return false;
        }
    }
    haveAllHeaders_ = true;
    return true;
}

bool CHttpHeaderMgr::ParseHeaderLine(std::string_view line) {
    auto end = std::string_view::npos;
    for (const char separator : {':', ' ', '\t', '='}) {
        end = line.find(separator);
        if (end != std::string_view::npos) break;
    }
    if (end == std::string_view::npos || end == 0) return true;

    const auto name = httpAtom(line.substr(0, end));
    const auto value = trimBlanks(line.substr(end + 1));
    if (name == contentLength && !isLength(value)) return false;
    if (name) SetHeader(name, value);
    return true;
}

void CHttpHeaderMgr::SetHeader(HttpAtom name, std::string_view value) {
    value = trimBlanks(value);
    const auto found = std::find_if(headers_.begin(), headers_.end(),
                                    [name](const auto& header) { return header.first == name; });
    if (value.empty()) {
        if (found != headers_.end()) headers_.erase(found);
    } else if (found == headers_.end()) {
        headers_.emplace_back(name, value);
    } else if (isAmong(withOneValue, name)) {
        found->second = value;
    } else {
        found->second.append(isAmong(withValuesInLines, name) ? "\n" : ", ").append(value);
    }
}

const std::string* CHttpHeaderMgr::GetHeader(HttpAtom name) const {
    for (const auto& [known, value] : headers_)
        if (known == name) return &value;
    return nullptr;
}

int64_t CHttpHeaderMgr::GetContentLength() const {
    const auto* value = GetHeader(contentLength);
    return value ? leadingNumber(*value) : -1;
}

std::string CHttpHeaderMgr::HeadersText() const {
    std::string text;
    for (const auto& [name, value] : headers_)
        text.append(*name).append(": ").append(value).append("\r\n");
    return text;
}

void CHttpRequestHeaderMgr::Reset() {
    CHttpHeaderMgr::Reset();
    method = nullptr;
    version = 0;
    uri.clear();
}

std::string CHttpRequestHeaderMgr::HeadText() const {
    return *method + " " + uri + (version == 10 ? " HTTP/1.0\r\n" : " HTTP/1.1\r\n") +
           HeadersText();
}

bool CHttpRequestHeaderMgr::ParseFirstLine_t(std::string_view line) {
    const auto first = line.find(' ');
    const auto last = line.rfind(' ');
    if (first == std::string_view::npos || last <= first + 1) {
        logError("CHttpRequestHeaderMgr::ParseFirstLine_t, unknow method. line=",
                 loggableUrl(line));
        return false;
    }
    static const auto post = httpAtom("POST");
    method = httpAtom(line.substr(0, first));
    checkLength_ = method == post;
    uri = line.substr(first + 1, last - first - 1);

    const auto protocol = line.substr(last + 1);
    version = equalWithoutCase(protocol, "HTTP/1.1") ? 11 : 10;
    if (version == 10 && !equalWithoutCase(protocol, "HTTP/1.0"))
        logError("CHttpRequestHeaderMgr::ParseFirstLine_t, unknow HTTP version. line=",
                 loggableUrl(line));
    return true;
}

void CHttpResponseHeaderMgr::Reset() {
    CHttpHeaderMgr::Reset();
    version = 0;
    status = -1;
    reason.clear();
}

bool CHttpResponseHeaderMgr::ParseFirstLine_t(std::string_view line) {
    if (!startsWithoutCase(line, "HTTP")) {
        logError("CHttpResponseHeaderMgr::ParseFirstLine_t, no HTTP ahead. line=", line);
        return false;
    }
    version = 10;
    size_t statusAt = 5;
    if (line.substr(4).starts_with('/')) {
        const auto number = line.substr(5, 3);
        if (number != "1.0" && number != "1.1") {
            logError("CHttpResponseHeaderMgr::ParseFirstLine_t, unknow HTTP version. line=", line);
            return false;
        }
        version = number == "1.1" ? 11 : 10;
        statusAt = 9;
    }
    line.remove_prefix(std::min(statusAt, line.size()));
    status = static_cast<int>(leadingNumber(line.substr(0, 9)));
    const auto blank = line.find(' ');
    reason = blank == std::string_view::npos ? "OK" : line.substr(blank + 1);
    return true;
}
