#pragma once

#include <QVariantMap>

#include "platform/net/HttpClient.h"

namespace platform {

// How the local partners reach their pages of the local service (setting "partners").

using PartnerReply = std::function<void(const QVariantMap&)>; // empty when the partner is away

QString partnerAddress(const QString& page);
/// Answers later and once, unless the request with the returned number is cancelled.
quint64 askPartner(const QString& page, const Fields& fields, PartnerReply reply = {},
                   std::chrono::milliseconds timeout = HttpRequest().timeout);

QString partnerDeviceId(); // under which the partners know this installation

} // namespace platform
