#include "platform/partners/PartnerRequest.h"

#include <QJsonObject>

#include "platform/core/Secrets.h"
#include "platform/core/Settings.h"
#include "platform/core/Text.h"

namespace platform {

QString partnerAddress(const QString& page) { return setting("partners") + "/partner/" + page; }

quint64 askPartner(const QString& page, const Fields& fields, PartnerReply reply,
                   std::chrono::milliseconds timeout) {
    const HttpRequest request{.url = partnerAddress(page), .fields = fields, .timeout = timeout};
    return HttpClient::shared().send(request, [reply = std::move(reply)](const HttpAnswer& answer) {
        const auto json = answer.ok ? answer.json() : std::nullopt;
        if (reply) reply(json ? json->toObject().toVariantMap() : QVariantMap());
    });
}

QString partnerDeviceId() { return md5(installationId().toUtf8()); }

} // namespace platform
