#pragma once

#include <QJsonObject>

#include "kit/facade/connect/OVConnectInfo.h"

/// A text or a number of the site's reply as a whole number; 0 when it is none.
int replyNumber(const QJsonValue& value);

/// What the routine needs of a successful login.
QString launchText(const QJsonObject& reply, int role, const OVConnectInfo& info);
