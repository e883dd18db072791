#pragma once

#include <QString>
#include <functional>

#include "platform/core/Weakly.h"

namespace platform {

/// Events that many screens care about, known by name. Delivered at once, in the caller.
void notify(const QString& name);
void observe(const Living* owner, const QString& name, std::function<void()> listener);

} // namespace platform
