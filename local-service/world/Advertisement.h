#pragma once

#include <QPainter>

namespace local {

/// The picture of the splash. The text's first word is its heading, the others its slogan.
void paintAdvertisement(QPainter& painter, const QSizeF& size, const QString& text);

} // namespace local
