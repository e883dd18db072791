/*
 * Splits an address into scheme, host, port and path, and puts the parts together again for
 * requests and for the links of a page. Initialize stores scheme and path and leaves the rest to
 * SetNameAndPort, which needs the scheme for the default port, so the scheme has to be set first.
 * The stored path keeps its query and fragment, and the methods that build from it cut off what
 * they can't use.
 */
#include "kit/base/http/CHttpUrl.h"

#include <algorithm>
#include <vector>

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/TextUtil.h"
#include "kit/base/files/Paths.h"

namespace {

bool endsRequestLine(char c) { return static_cast<unsigned char>(c) <= ' ' || c == 0x7f; }

// "/a/b/../c/./d" leads to "/a/c/d".
std::string withoutDots(std::string_view path) {
    // The first character is taken for the slash and skipped. An empty step inside the path is
    // kept, so "/a//b" stays as it is, while a last step that is empty, "." or ".." only leaves a
    // closing slash: "/a/b/.." gives "/a/".
    std::vector<std::string_view> steps;
    bool folder = false;
    for (size_t at = 1; at <= path.size();) {
        const auto end = std::min(path.find('/', at), path.size());
        const auto step = path.substr(at, end - at);
        folder = step.empty() || step == "." || step == "..";
        if (step == ".." && !steps.empty()) steps.pop_back();
        if (step != "." && step != ".." && (!step.empty() || end < path.size()))
            steps.push_back(step);
        at = end + 1;
    }
    std::string result;
    for (const auto step : steps) result.append("/").append(step);
    if (folder) result += '/';
    return result;
}

} // namespace

bool CHttpUrl::Initialize(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    if (text.empty()) return false;

    for (const std::string_view scheme : {"http", "https", "file"}) {
        const auto prefix = std::string(scheme) + "://";
        if (!startsWithoutCase(text, prefix)) continue;

        scheme_ = scheme;
        const auto rest = text.substr(prefix.size());
        if (scheme == "file") {
            path_ = rest.substr(std::min(rest.find('/'), rest.size()));
            if (path_.empty()) path_ = rest;
            return true;
        }
        const auto hostEnd = std::min(rest.find_first_of("/?#"), rest.size());
        path_ = rest.substr(hostEnd);
        if (!path_.starts_with('/')) path_.insert(0, "/");
        return SetNameAndPort(rest.substr(0, hostEnd));
    }
    logInfo("CHttpUrl::Initialize,WRONG URL=", loggableUrl(text));
    return false;
}

bool CHttpUrl::SetNameAndPort(std::string_view hostAndPort) {
    logInfo("CHttpUrl::SetNameAndPort,inAddrAndPort=", loggableUrl(hostAndPort));
    const auto colon = std::min(hostAndPort.find(':'), hostAndPort.size());
    const auto host = hostAndPort.substr(0, colon);
    // Checked before anything is stored, so a refused host leaves the former host and port in
    // place.
    if (host.empty() || std::any_of(host.begin(), host.end(), endsRequestLine)) return false;

    host_ = host;
    port_ = 0;
    if (colon < hostAndPort.size())
        port_ = static_cast<uint16_t>(leadingUnsigned(hostAndPort.substr(colon + 1)));
    if (port_ == 0) port_ = DefaultPort();
    return true;
}

std::string CHttpUrl::GetHostText(bool withDefaultPort) const {
    if (port_ == DefaultPort() && !withDefaultPort) return host_;
    return host_ + ":" + std::to_string(port_);
}

std::string CHttpUrl::GetText() const {
    return scheme_ + "://" + GetHostText() + (path_.starts_with('/') ? "" : "/") + path_;
}

std::string CHttpUrl::GetRequestPath() const {
    constexpr std::string_view marks = R"(!"$%&'()*+,/:;<=>?@[\]^`{|})";
    // The percent sign is among the marks, so that "%20" isn't encoded a second time.
    const std::string result = percentEncode(path_.substr(0, path_.find('#')), marks);
    return result.empty() ? "/" : result;
}

std::string CHttpUrl::Combine(std::string_view link) const {
    const auto schemeEnd = link.find(':');
    // A colon before any slash, query or fragment ends a scheme: "mailto:x" is returned whole,
    // while "a/b:c" counts as a relative path.
    if (schemeEnd < link.find_first_of("/?#")) return std::string(link);

    const auto server = scheme_ + "://" + GetHostText();
    if (link.starts_with("//")) return scheme_ + ":" + std::string(link);

    const auto page = std::string_view(path_).substr(0, path_.find_first_of("?#"));
    const auto linkPath = link.substr(0, link.find_first_of("?#"));
    // Split off before the dots are resolved, because a query such as "?to=/x/../y" has to stay as
    // it is.
    const auto linkRest = link.substr(linkPath.size());
    if (linkPath.empty()) return server + std::string(page).append(linkRest);
    if (linkPath.starts_with('/')) return server + withoutDots(linkPath).append(linkRest);
    const std::string folder = folderOf(page);
    return server + withoutDots(folder + std::string(linkPath)).append(linkRest);
}

bool CHttpUrl::IsSameServer(const CHttpUrl& other) const {
    return scheme_ == other.scheme_ && equalWithoutCase(host_, other.host_) && port_ == other.port_;
}

uint16_t CHttpUrl::DefaultPort() const {
    if (scheme_ == "http") return 80;
    return scheme_ == "https" ? 443 : 0;
}

std::string_view loggableUrl(std::string_view url) {
    url = url.substr(0, url.find_first_of("?#"));
    const auto user = url.rfind('@');
    return user == std::string_view::npos ? url : url.substr(user + 1);
}
