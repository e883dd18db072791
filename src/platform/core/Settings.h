#pragma once

#include <QString>

namespace platform {

/// Addresses, identifiers and keys of this installation: resources/settings.json, overridden by
/// the user's own settings file and that by the environment (see the README). Never logged.
QString setting(const QString& name);
void setSetting(const QString& name, const QString& value); // for this run

} // namespace platform
