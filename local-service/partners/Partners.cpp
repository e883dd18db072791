#include "local-service/partners/Partners.h"

#include "local-service/site/Pages.h"

namespace local {

/// The partners of the application: statistics, push messages, signing in elsewhere, payments.
/// A message is pushed by `curl -d 'type=5&alert=...' http://HOST/partner/push/send` (fields: type,
/// alert, id, taskid). A patch is published as answers/partner/patch.json: {"script": ...,
/// "signature": ...}, the latter in Base64 from `openssl dgst -sha256 -sign KEY`.
void addPartners(Service& service) {
    addLessonHost(service);
    addStore(service);

    auto messages = std::make_shared<QList<QJsonObject>>();
    service.handle("/partner/push/register", [](const Request& r) {
        return QJsonObject{{"token", r["token"]}};
    });
    service.handle("/partner/push/send", [messages](const Request& r) {
        QJsonObject aps;
        for (const auto field : {"type", "alert", "id", "taskid"}) {
            if (r.has(field)) aps[field] = r[field];
        }
        messages->append({{"aps", aps}});
        return success("已发送");
    });
    service.handle("/partner/push/next", [messages](const Request&) {
        return messages->isEmpty() ? QJsonObject() : messages->takeFirst();
    });

    for (const auto kind : {"start", "event", "begin", "end"})
        service.handle(QString("/partner/analytics/") + kind,
                       [](const Request&) { return QJsonObject(); });
    service.handle("/partner/patch", [&service](const Request& r) { return service.fromFile(r); });
    service.handle("/partner/social", [](const Request& r) {
        const auto name = r["service"];
        return QJsonObject{{"code", 200},
                           {"token", "token-of-" + name},
                           {"expires", 4102444800.0},
                           {"id", name + "-17"},
                           {"name", name == "qq" ? "企鹅同学" : "微博同学"},
                           {"picture", pictureLink("avatar", name)}};
    });
}

} // namespace local
