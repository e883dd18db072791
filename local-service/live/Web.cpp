/*
 * Reads HTTP requests from a connection and writes back what a callback answers. serveWeb gathers
 * the head, requestIn splits its first line into path and query, and WebRequest gives the callback
 * access to the values.
 */
#include "local-service/live/Web.h"

#include <charconv>
#include <sstream>

#include "kit/base/core/TextUtil.h"

namespace local::live {
namespace {

constexpr size_t longestHead = 64 << 10;

std::string decoded(std::string_view value) {
    std::string text;
    for (size_t at = 0; at < value.size(); ++at) {
        // The plus is looked at before the percent sign, so an encoded plus, %2B, stays a plus and
        // does not become a space.
        uint8_t byte = value[at] == '+' ? ' ' : value[at];
        // Two characters must follow: %41 becomes A, while %4 at the end stays as it is.
        if (byte == '%' && at + 2 < value.size()) {
            std::from_chars(&value[at + 1], &value[at + 1] + 2, byte, 16);
            at += 2;
        }
        text += static_cast<char>(byte);
    }
    return text;
}

WebRequest requestIn(const std::string& head) {
    std::string method, target;
    std::istringstream(head) >> method >> target;
    WebRequest request;
    std::istringstream parts(target);
    std::getline(parts, request.path, '?');
    // The value has to be cleared each time. In x=1&flag, reading flag reaches the end of the
    // stream, the next getline leaves value untouched, and flag would otherwise get the 1.
    for (std::string name, value; std::getline(parts, name, '='); value.clear()) {
        std::getline(parts, value, '&');
        request.query[name] = decoded(value);
    }
    return request;
}

} // namespace

std::string WebRequest::text(const std::string& name) const {
    const auto found = query.find(name);
    return found == query.end() ? "" : found->second;
}

uint64_t WebRequest::number(const std::string& name) const { return leadingUnsigned(text(name)); }

void serveWeb(Connection& connection,
              std::function<std::optional<WebAnswer>(const WebRequest&)> answer) {
    connection.onReceive = [&connection, answer = std::move(answer),
                            head = std::string()](CDataPackage& package) mutable {
        head += package.FlattenPackage();
        if (head.size() > longestHead) return connection.close();
        if (!head.ends_with("\r\n\r\n")) return;
        // A head may arrive in several packages. It is emptied here, so that the next request on
        // the same connection starts afresh.
        const auto reply = answer(requestIn(std::exchange(head, {})));
        if (!reply) return;
        connection.send(CDataPackage::Copy(
            "HTTP/1.1 " + std::to_string(reply->status) + (reply->status == 200 ? " OK" : " No") +
            "\r\nContent-Length: " + std::to_string(reply->body.size()) + "\r\n\r\n" +
            reply->body));
    };
}

} // namespace local::live
