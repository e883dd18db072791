#include "local-service/site/Pages.h"

namespace local {
namespace {

/// The page behind one question of the help list.
Answer helpPage(const Service& service, const Request& request) {
    const auto question = find(service.rows("misc/faq/list"), request["id"]);
    if (question.isEmpty()) return notFound();
    return {.body = webPage(question["title"].toString().toHtmlEscaped(),
                            "<p>" + question["answer"].toString().toHtmlEscaped() + "</p>")};
}

Answer thanks(const Request& message) {
    return {.body = webPage("已收到您的留言", "<p>" + message["text"].toHtmlEscaped() + "</p>")};
}

QJsonObject addFeedback(QJsonObject& user, const Request& request) {
    if (request["content"].trimmed().isEmpty()) return refusal("请输入内容");
    auto written = user["feedback"].toArray();
    written.prepend(QJsonObject{{"id", QString::number(written.size() + 1)},
                                {"content", request["content"]},
                                {"reply", ""},
                                {"ctime", platform::Clock::date().toSecsSinceEpoch()}});
    user["feedback"] = written;
    return success("提交成功，感谢您的反馈");
}

} // namespace

void addMisc(Service& service) {
    service.page("/style.css", [](const Request& r) {
        return Answer{.type = "text/css", .body = readPageFile(r.path)};
    });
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

    service.handleForUser("/misc/feedback/add", addFeedback);
    service.handleForUser("/misc/feedback/list", [](const QJsonObject& user, const Request&) {
        return success({}, {{"list", user["feedback"].toArray()}});
    });
}

} // namespace local
