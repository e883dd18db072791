#pragma once

#include <QColor>
#include <QPainter>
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

/// The pictures of an animation, whose names end in their numbers from 1 on.
std::vector<ui::Image> frames(const QString& prefix, int count);

// The palette
inline const QColor blue(40, 159, 243);
inline const QColor deepBlue(52, 149, 232);
inline const QColor barBlue(80, 157, 236); // of progress, and under the chosen title
inline const QColor paleBlue(214, 234, 251);
inline const QColor mist(238, 244, 250);
inline const QColor green(52, 186, 96);
inline const QColor orange(255, 168, 76);
inline const QColor priceOrange(255, 102, 0);
inline const QColor priceRed(245, 82, 64);

// The grays for texts, then those for lines and grounds, each from dark to light
inline const QColor ink(51, 51, 51);
inline const QColor darkGray(102, 102, 102);
inline const QColor noteGray(136, 136, 136);
inline const QColor gray(153, 153, 153);
inline const QColor borderGray(204, 204, 204);
inline const QColor paleGray(214, 220, 226);
inline const QColor ruleGray(220, 220, 220);
inline const QColor lineGray(229, 229, 229);
inline const QColor pageGray(238, 238, 238);
inline const QColor fieldGray(245, 245, 245);

/// Round pens and plain fills, the two ways in which everything here is drawn.
void stroke(QPainter& painter, const QColor& color, double width);
void fill(QPainter& painter, const QBrush& brush);
void text(QPainter& painter, const QRectF& area, const QString& text, double size,
          const QColor& color, bool bold = false);

/// The mark, an open book whose pages are wings, inside the rectangle. `open` runs from 0 (closed)
/// to 1, `spark` from 0 (none) to 1.
void mark(QPainter& painter, const QRectF& area, double open = 1, double spark = 1);

} // namespace artwork
