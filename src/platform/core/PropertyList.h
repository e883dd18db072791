#pragma once

#include <QByteArray>
#include <QVariantMap>
#include <optional>

namespace platform {

/// XML property lists. Texts, numbers, booleans, dates, data, lists and dictionaries; null values
/// are left out. Nothing when the bytes are no property list with a dictionary as its root.
std::optional<QVariantMap> parsePropertyList(const QByteArray& xml);
QByteArray propertyListBytes(const QVariantMap& root);

} // namespace platform
