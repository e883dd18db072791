#include "local-service/site/Pages.h"

#include <QUrl>

namespace local {

QByteArray webPage(const QString& title, const QString& body) {
    return QString(
               "<!doctype html><meta charset=utf-8>"
               "<meta name=viewport content='width=device-width'><title>%1</title>"
               "<link rel=stylesheet href=/style.css><body class=list><h2>%1</h2>%2")
        .arg(title, body)
        .toUtf8();
}

QString actionLink(const QString& action) { return "velmar://?act=" + action; }

QString pageLink(const QString& path) { return actionLink("h5&url=http://{host}" + path); }

QJsonObject consultation() { return {{"name", "客服咨询"}, {"url", pageLink("/service/chat")}}; }

QString pictureLink(const QString& kind, const QString& text) {
    return "http://{host}/pictures/" + kind + "/" + text;
}

QString avatarLink(const QString& name) {
    return "http://{host}/avatars/" + QUrl::toPercentEncoding(name);
}

} // namespace local
