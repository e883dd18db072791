#pragma once

#include <QImage>

#include "local-service/http/Http.h"

namespace local {

/// A drawn picture of one of the kinds that answers/README.md names. Without a size it has the
/// usual one of its kind.
Answer picture(const QString& kind, const QString& text, QSize size = {});
QImage drawing(const QString& kind, const QString& text, QSize size = {});

} // namespace local
