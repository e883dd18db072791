/*
 * Describes requests as framed blocks of text, one kind for the start and one for the answer. The
 * static methods fill a record and call log(), whose body is empty, so a text is built only where
 * logContent() is called. Request fields and answers alike go through masked() before they become
 * JSON.
 */
#include "api/client/LXLogManager.h"

#include <QJsonDocument>
#include <QJsonObject>

#include "platform/core/Text.h"

namespace {

const QString line(58, '-');
const QString indent(13, ' ');

/// Without what opens an account, a room or a purse.
QVariant masked(const QVariant& value) {
    // Names are compared exactly, case included, and at every depth: {"user": {"token": "a", "id":
    // 1}} becomes {"user": {"token": "***", "id": 1}}. A new field that must stay hidden has to be
    // added here.
    static const QStringList secrets{"passwd", "code",        "yaozi",        "opentoken",
                                     "token",  "optional",    "shenkui",      "alipay",
                                     "wxpay",  "coursetoken", "studentctoken"};
    if (value.typeId() == QMetaType::QVariantList) {
        auto list = value.toList();
        for (auto& element : list) element = masked(element);
        return list;
    }
    if (value.typeId() == QMetaType::QVariantMap) {
        auto map = value.toMap();
        // A secret's value is replaced whole, even when it is a map or a list. The map is a copy,
        // so the request or answer itself keeps its values.
        for (auto entry = map.begin(); entry != map.end(); ++entry)
            *entry = secrets.contains(entry.key()) ? "***" : masked(*entry);
        return map;
    }
    return value;
}

QString readable(const QVariantMap& values) {
    const auto object = QJsonObject::fromVariantMap(masked(values).toMap());
    // toJson() ends with a line break, which is trimmed so that block() alone sets the spacing.
    return QString::fromUtf8(QJsonDocument(object).toJson()).trimmed();
}

QString block(const QStringList& lines) {
    return "\n" + line + "\n" + lines.join('\n') + "\n" + line + "\n";
}

} // namespace

void LXNetStartLogManager::creatAndLogSoapStart(const QString& url, const QString& api,
                                                const QVariantMap& message) {
    LXNetStartLogManager record;
    record.completeURL = url;
    record.apiName = api;
    record.soapMessage = message;
    record.log();
}

QString LXNetStartLogManager::logContent() const {
    return block({"发起请求:", "请求API:", indent + apiName, "请求URL:", indent + completeURL,
                  "请求参数:", indent + readable(soapMessage)});
}

void LXNetCompleteManager::creatAndLogWithURL(const QString& url, const QString& api,
                                              const JsonDocument& result,
                                              const QDateTime& startDate,
                                              const QDateTime& completeDate) {
    LXNetCompleteManager record;
    record.completeURL = url;
    record.apiName = api;
    record.result = result;
    record.startDate = startDate;
    record.completeDate = completeDate;
    record.log();
}

QString LXNetCompleteManager::logContent() const {
    // The difference is in whole milliseconds, so the decimals are always zeros: 250 shows as
    // 250.000.
    const auto duration = platform::format("%.3f毫秒", double(startDate.msecsTo(completeDate)));
    return block({"完成请求:", "请求API:", indent + apiName, "请求URL:", indent + completeURL,
                  "接口耗时:", indent + duration, "返回数据:", "",
                  readable(result.root().toVariant().toMap()), ""});
}
