#pragma once

#include <QString>
#include <source_location>

#include "kit/base/core/CLogWrapper.h"

/// A line of the kit's log that names the operation in which it stands.
inline void facadeLog(const QString& details = {},
                      std::source_location where = std::source_location::current()) {
    logInfo("Tessel: ", where.function_name(), " [Line ", where.line(), "] ",
            details.toStdString());
}
