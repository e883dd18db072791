#pragma once

#include <QColor>
#include <QPainter>
#include <QPainterPath>
#include <vector>

#include "platform/view/base/Look.h"
#include "platform/view/pictures/Image.h"

/// All drawn pictures of the application, by the names under which screens ask for them. A picture
/// is a function that paints into its own size, so it is sharp at every scale.
namespace artwork {

void addAll();

std::vector<ui::NamedPicture> brand(); // the mark and everything that moves with it
std::vector<ui::NamedPicture> icons();
std::vector<ui::NamedPicture> scenes(); // introduction pages and tips

// The palette
inline const QColor blue(40, 159, 243);
inline const QColor deepBlue(52, 149, 232);
inline const QColor paleBlue(214, 234, 251);
inline const QColor mist(238, 244, 250);
inline const QColor orange(255, 168, 76);
inline const QColor priceRed(245, 82, 64);
inline const QColor gray(153, 153, 153);
inline const QColor paleGray(214, 220, 226);
inline const QColor ink(51, 51, 51);

/// Round pens and plain fills, the two ways in which everything here is drawn.
void stroke(QPainter& painter, const QColor& color, double width);
void fill(QPainter& painter, const QBrush& brush);
void text(QPainter& painter, const QRectF& area, const QString& text, double size,
          const QColor& color, bool bold = false);

/// The mark, an open book whose pages are wings, inside the rectangle. `open` runs from 0 (closed)
/// to 1, `spark` from 0 (none) to 1.
void mark(QPainter& painter, const QRectF& area, double open = 1, double spark = 1);

} // namespace artwork
