#pragma once

#include <QDateTime>
#include <QString>
#include <QVariantMap>

#include "api/client/Json.h"

/// A record of what the service client does. It is written nowhere.
class LXLogManager {
public:
    virtual ~LXLogManager() = default;
    virtual QString logContent() const { return {}; } // shows no passwords, codes or tokens
    void log() const {}
};

/// A request that starts.
class LXNetStartLogManager : public LXLogManager {
public:
    static void creatAndLogSoapStart(const QString& url, const QString& api,
                                     const QVariantMap& message);

    QString completeURL;
    QString apiName;
    QVariantMap soapMessage;
    QString logContent() const override;
};

/// A request whose answer was read.
class LXNetCompleteManager : public LXLogManager {
public:
    static void creatAndLogWithURL(const QString& url, const QString& api,
                                   const JsonDocument& result, const QDateTime& startDate,
                                   const QDateTime& completeDate);

    QString completeURL;
    QString apiName;
    JsonDocument result;
    QDateTime startDate;
    QDateTime completeDate;
    QString logContent() const override;
};
