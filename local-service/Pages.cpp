/*
 * Builds small HTML pages and links for use in answers. webPage() wraps a body in a shared style,
 * and consultation() goes through pageLink() to point at the chat page.
 */
#include "Pages.h"

#include <QUrl>

namespace local {

// Title and body go in unescaped, so callers must escape any text from users.
QByteArray webPage(const QString& title, const QString& body) {
    return QString(
               "<!doctype html><meta charset=utf-8>"
               "<meta name=viewport content='width=device-width'><title>%1</title>"
               "<style>body{font:16px/1.7 sans-serif;margin:16px;color:#333}"
               "a{display:block;color:#333;text-decoration:none;padding:12px 0;"
               "border-bottom:1px solid #eee}b{float:right;color:#f60}img{width:100%}</style>"
               "<h3>%1</h3>%2")
        .arg(title, body)
        .toUtf8();
}

QString pageLink(const QString& path) { return "velmar://?act=h5&url=http://{host}" + path; }

QJsonObject consultation() { return {{"name", "客服咨询"}, {"url", pageLink("/service/chat")}}; }

QString avatarLink(const QString& name) {
    // Encoding keeps a slash in a name from splitting the path.
    return "http://{host}/avatars/" + QUrl::toPercentEncoding(name);
}

} // namespace local
