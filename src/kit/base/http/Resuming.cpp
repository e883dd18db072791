/*
 * Helps a download to continue a partly written file: it reads which bytes a reply brings, tells a
 * text page from the expected media, and appends data to the file.
 */
#include "kit/base/http/Resuming.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>

#include "kit/base/http/IHttpClient.h"

namespace {

int64_t numberBehind(std::string_view text, char mark) {
    const auto at = text.find(mark);
    int64_t number = -1;
    if (at != text.npos) std::from_chars(text.data() + at + 1, text.data() + text.size(), number);
    return std::max<int64_t>(number, -1);
}

} // namespace

ContentRange contentRange(const IHttpClient& client) {
    std::string text;
    client.GetResponseHeader("Content-Range", text);
    return {numberBehind(text, ' '), numberBehind(text, '/')};
}

bool isText(std::string_view start) {
    constexpr std::string_view gzip = "\x1F\x8B"; // also who wasn't asked to compress a page may
    // An empty start, or the first gzip byte alone, is a prefix as well and counts as text.
    if (gzip.starts_with(start.substr(0, gzip.size()))) return true;
    constexpr size_t enough = 1024; // any other file has a zero or the like long before
    return std::ranges::none_of(start.substr(0, enough), [](char one) {
        const auto byte = static_cast<uint8_t>(one);
        // Tab to carriage return are allowed, and so are bytes from 0x80 on, which UTF-8 text
        // contains.
        return byte < '\t' || (byte > '\r' && byte < ' ');
    });
}

int openForAppending(const std::string& path) {
    return open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0644);
}

int64_t writeWhole(int file, std::string_view data) {
    int64_t written = 0;
    while (!data.empty()) {
        const ssize_t count = write(file, data.data(), data.size());
        if (count < 0 && errno == EINTR) continue;
        // On an error such as a full disk the count so far is returned, so less than the size of
        // the data means failure.
        if (count <= 0) break;
        data.remove_prefix(count);
        written += count;
    }
    return written;
}
