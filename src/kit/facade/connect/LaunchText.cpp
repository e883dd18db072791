#include "kit/facade/connect/LaunchText.h"

#include <QJsonArray>

#include "kit/facade-base/SiteValues.h"
#include "platform/core/Text.h"

namespace {

QString orElse(const QString& text, const QString& otherwise) {
    return text.isNull() ? otherwise : text;
}

/// A line break in a value would add keys of its own.
QString line(const QString& key, const QString& value) {
    return key + "=" + orNullWord(value).replace('\r', ' ').replace('\n', ' ') + "\n";
}

QString globalUserID(const QJsonObject& reply, const OVConnectInfo& info) {
    constexpr qint64 lastOfTheSite = 1'000'000'000;
    const auto& custom = info.customUserID;
    const bool counts = custom && (!info.needsValidateCustomUserID || *custom > lastOfTheSite);
    return counts ? QString::number(*custom) : replyText(reply["userId"]);
}

QString dataCentres(const QJsonArray& centres) {
    QString section = "[IDC]\n" + line("count", QString::number(centres.size()));
    for (qsizetype i = 0; i < centres.size(); ++i) {
        const QString number = QString::number(i + 1);
        const QJsonValue centre = centres[i];
        section += line("url" + number, replyText(centre["pingUrl"])) +
                   line("id" + number, replyText(centre["code"])) +
                   line("type" + number, orElse(replyText(centre["supported"]), "3")) +
                   line("name" + number, replyText(centre["description"]));
    }
    return section;
}

} // namespace

int replyNumber(const QJsonValue& value) { return platform::intValue(replyText(value)); }

QString launchText(const QJsonObject& reply, int role, const OVConnectInfo& info) {
    const auto text = [&](const char* name) { return replyText(reply[name]); };
    const auto number = [&](const char* name) { return QString::number(replyNumber(reply[name])); };
    const bool needsPing = replyNumber(reply["isNeedVisitALB"]) || text("isNeedVisitALB") == "true";
    const std::pair<QString, QString> entries[] = {
        {"ServiceType", number("servicetype")},
        {"ALBAddress", text("ablServer")},
        {"ALBAddress2", ""},
        {"IPBelong", number("ipowner")},
        {"ConfID", text("webcastId")},
        {"GlobalUserID", globalUserID(reply, info)},
        {"OwnerSiteID", text("siteId")},
        {"UserName", text("nickName")},
        {"UserRole", QString::number(role)},
        {"UserPri", "0"},
        {"webApiUrl", text("webUrl")},
        {"needPing", needsPing ? "1" : "0"},
        {"idcId", replyText(reply["mainIDC"]["id"])},
        {"IDCId_Top", replyText(reply["mainIDC"]["code"])},
        {"UserInfo", "userInfo"},
        {"eventUrl", text("webUrl")},
        {"InvisibleUser", ""},
        {"IsBranding", ""},
        {"DiagnoseUploadUrl", orElse(text("diagnoseUploadUrl"), "")},
        {"ClassType", ""}};
    QString lines;
    for (const auto& [key, value] : entries) lines += line(key, value);
    return lines + dataCentres(reply["array"].toArray());
}
