/*
 * Serves help pages, message receipts, a tiny image, a fixed set of hosts and user feedback.
 * Feedback is the part with state: the add and list handlers share one array in memory, and
 * listing puts it ahead of the entries from the stored file. The handlers that read content hold
 * the service by reference, so it must outlive them.
 */
#include <QDateTime>
#include <QJsonArray>

#include "Pages.h"

namespace local {
namespace {

/// The page behind one question of the help list.
Answer helpPage(const Service& service, const Request& request) {
    const auto question = find(service.rows("misc/faq/list"), request["id"]);
    if (question.isEmpty()) return {404, "text/plain", "not found", {}};
    // Both texts are filled in by one arg() call, so a "%2" within the question stays as written.
    return {.body = QString("<!doctype html><meta charset=utf-8>"
                            "<meta name=viewport content='width=device-width'><title>%1</title>"
                            "<body style='font:16px/1.7 sans-serif;margin:20px;color:#333'>"
                            "<h3>%1</h3><p>%2</p>")
                        .arg(question["title"].toString().toHtmlEscaped(),
                             question["answer"].toString().toHtmlEscaped())
                        .toUtf8()};
}

Answer thanks(const Request& message) {
    // webPage() inserts the body as markup, so the user's text is escaped first.
    return {.body = webPage("已收到您的留言", "<p>" + message["text"].toHtmlEscaped() + "</p>")};
}

} // namespace

void addMisc(Service& service) {
    service.page("/service/message", thanks);
    service.page("/misc/faq/get", [&](const Request& r) { return helpPage(service, r); });

    // A picture of one transparent point, as statistics hosts answer.
    service.page("/x.gif", [](const Request&) {
        return Answer{.type = "image/gif",
                      .body = QByteArray::fromBase64(
                          "R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7")};
    });
    service.handle("/qlm.html", [](const Request&) {
        return success(
            {}, {{"api", "{host}"}, {"domain", "127.0.0.1,localhost"}, {"loghits", "{host}"}});
    });

    auto written = std::make_shared<QJsonArray>();
    service.handle("/misc/feedback/add", [written](const Request& r) {
        // The size is read before the insertion: the first entry gets id 9000, the next 9001, and
        // the latest stands first.
        written->prepend(
            QJsonObject{{"id", QString::number(9000 + written->size())},
                        {"content", r["content"]},
                        {"reply", ""},
                        {"ctime", QString::number(QDateTime::currentSecsSinceEpoch())}});
        return success("提交成功，感谢您的反馈");
    });
    service.handle("/misc/feedback/list", [&service, written](const Request& r) {
        auto answer = service.fromFile(r);
        auto res = answer["res"].toObject();
        // Working on a copy keeps the file's entries out of the shared array; otherwise they would
        // pile up with repeated listing.
        auto list = *written;
        for (const auto& entry : res["list"].toArray()) list.append(entry);
        res["list"] = list;
        answer["res"] = res;
        return answer;
    });
}

} // namespace local
