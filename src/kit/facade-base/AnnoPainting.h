#pragma once

#include <QLineF>
#include <QTransform>

#include "kit/facade-base/OVAnno.h"

class QPainter;
class QPainterPath;
class QPen;

/// Paints an annotation of a page that lies in the painter's units as `pageToView` says. Widths and
/// font sizes follow the horizontal scale. Pointers and cleaners paint nothing.
void paintAnno(QPainter& painter, const OVAnnoBase& anno, const QTransform& pageToView);

/// Two wings at 45 degrees that meet at the end of the line, `size` back and `size` to each side.
void addArrowHead(QPainterPath& path, const QLineF& line, double size);

/// Makes the pen's line dashed; the lengths are in the painter's units, not in line widths.
void setDashes(QPen& pen, double on, double off);

/// Whether a place is near enough to be painted: Qt takes very long for dashes and curves that
/// reach far outside the picture.
bool isWithinReach(const QRectF& area);
