#pragma once

#include <QPainter>

namespace local {

/// Draws one of the curves that questions show, with its axes.
void paintCurve(QPainter& painter, const QSizeF& size, const QString& name);

} // namespace local
