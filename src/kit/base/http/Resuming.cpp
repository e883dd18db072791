#include "kit/base/http/Resuming.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>

#include "kit/base/core/TextUtil.h"
#include "kit/base/http/IHttpClient.h"

namespace {

int64_t numberBehind(std::string_view text, char mark) {
    const auto at = text.find(mark);
    int64_t number = -1;
    if (at != text.npos) std::from_chars(text.data() + at + 1, text.data() + text.size(), number);
    return std::max<int64_t>(number, -1);
}

/// Of an element with which a web page may begin.
bool isOfWebPages(std::string_view element) {
    constexpr std::string_view names[] = {"!doctype", "html",  "head",   "title", "meta", "base",
                                          "link",     "style", "script", "body",  "form", "div"};
    return std::ranges::any_of(
        names, [element](std::string_view name) { return equalWithoutCase(element, name); });
}

} // namespace

ContentRange contentRange(const IHttpClient& client) {
    std::string text;
    client.GetResponseHeader("Content-Range", text);
    return {numberBehind(text, ' '), numberBehind(text, '/')};
}

bool beginsAsFile(std::string_view start) {
    constexpr auto blanks = " \t\r\n\xEF\xBB\xBF";
    for (;;) {
        start.remove_prefix(std::min(start.find_first_not_of(blanks), start.size()));
        if (!start.starts_with('<')) return !start.empty();
        const auto nameEnd = start.find_first_of(" \t\r\n/>", 1);
        if (nameEnd == start.npos) return false;
        const auto name = start.substr(1, nameEnd - 1);
        if (!name.starts_with('?') && !name.starts_with("!--")) return !isOfWebPages(name);

        const std::string_view end = name.starts_with('?') ? "?>" : "-->";
        const auto at = start.find(end);
        if (at == start.npos) return false;
        start.remove_prefix(at + end.size());
    }
}

int openForAppending(const std::string& path) {
    return open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0644);
}

int64_t writeWhole(int file, std::string_view data) {
    int64_t written = 0;
    while (!data.empty()) {
        const ssize_t count = write(file, data.data(), data.size());
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) break;
        data.remove_prefix(count);
        written += count;
    }
    return written;
}
