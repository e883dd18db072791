#pragma once

#include <QString>

// What the service is told about the device, in the headers of requests and in some of their
// fields.

inline const QString clientType = QStringLiteral("21");
inline const QString salesChannel = QStringLiteral("AppStore");

/// Before the first request: a new installation takes over the identifier of an earlier one.
void recoverUUID();
/// 32 hexadecimal digits that stay the same for as long as the secret store keeps them.
QString getUUID();
QString systemVersion(); // with one decimal, "9.3"
QString deviceModel();
QString applicationVersion();
