#include "kit/facade/diagnosis/OVReport.h"

#include <QGuiApplication>

#include "kit/base/core/CLogWrapper.h"
#include "kit/facade/diagnosis/FileUtil.h"
#include "platform/core/Clock.h"
#include "platform/core/Device.h"
#include "platform/core/Files.h"

namespace {

/// The names by which the service's staff know the devices.
QString getCurrentDevice(const QString& identifier) {
    const QHash<QString, QString> names{
        {"iPhone1,1", "iPhone 1G"},        {"iPhone1,2", "iPhone 3G"},
        {"iPhone2,1", "iPhone 3GS"},       {"iPhone3,1", "iPhone 4"},
        {"iPhone3,3", "Verizon iPhone 4"}, {"iPhone4,1", "iPhone 4S"},
        {"iPhone5,1", "iPhone 5 (GSM)"},   {"iPhone5,2", "iPhone 5 (GSM+CDMA)"},
        {"iPhone5,3", "iPhone 5c (GSM)"},  {"iPhone5,4", "iPhone 5c (GSM+CDMA)"},
        {"iPhone6,1", "iPhone 5s (GSM)"},  {"iPhone6,2", "iPhone 5s (GSM+CDMA)"},
        {"iPhone7,1", "iPhone6Plus"},      {"iPhone7,2", "iPhone6"},
        {"iPhone8,1", "iPhone 6s Plus"},   {"iPhone8,2", "iPhone 6s"}};
    return names.value(identifier, identifier);
}

OVReport::OVHardWare hardWareOf(const platform::Device& device) {
    const QString name = getCurrentDevice(device.model);
    const QSize pixels = (device.screen * qGuiApp->devicePixelRatio()).toSize();
    if (pixels == QSize(640, 1136)) return {name, "A6", "1024MB"};
    if (pixels == QSize(750, 1334) || name == "iPhone6Plus") return {name, "A8", "1024MB"};
    return {name, "A4", "512MB"};
}

QString remembered(const QString& key) { return platform::UserDefaults::value(key).toString(); }

QJsonObject objectOf(std::initializer_list<std::pair<const char*, QString>> texts) {
    QJsonObject object;
    for (const auto& [key, text] : texts) {
        if (!text.isNull()) object[key] = text;
    }
    return object;
}

} // namespace

OVReport OVReport::current() {
    const auto& device = platform::Device::current();
    return {.timeStr = platform::Clock::date().toString(FileUtil::dateFormat),
            .hardWare = hardWareOf(device),
            .os = {"iOS", QT_VERSION_STR, QT_VERSION_STR},
            .app = {QGuiApplication::applicationDisplayName(), device.applicationVersion},
            .conf = {remembered("confId"), remembered("confName"), remembered("confSiteId"),
                     remembered("confSiteName")},
            .user = {remembered("userId"), remembered("userName"), remembered("userRole")}};
}

QJsonObject OVReport::toJson() const {
    return {
        {"timeStr", timeStr},
        {"hardWare",
         objectOf({{"device", hardWare.device}, {"cpu", hardWare.cpu}, {"mem", hardWare.mem}})},
        {"os", objectOf({{"type", os.type}, {"version", os.version}, {"apilevel", os.apilevel}})},
        {"app", objectOf({{"name", app.name}, {"version", app.version}})},
        {"conf", objectOf({{"id", conf.id},
                           {"name", conf.name},
                           {"siteid", conf.siteid},
                           {"sitename", conf.sitename}})},
        {"user", objectOf({{"id", user.id}, {"name", user.name}, {"role", user.role}})}};
}

QJsonDocument dictionaryWithJsonString(const QString& text) {
    if (text.isNull()) return {};
    QJsonParseError error;
    auto document = QJsonDocument::fromJson(text.toUtf8(), &error);
    if (document.isNull()) logWarn("json解析失败：", error.errorString().toStdString());
    return document;
}
