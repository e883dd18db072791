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

/// The dashes of a line that the painter shows; their lengths are in the painter's units.
QPainterPath dashed(const QPainter& painter, const QLineF& line, const QPen& pen, double on,
                    double off);

/// Strokes a line quickly, whatever somebody has scribbled. Leaves out what isn't within reach.
void strokeLine(QPainter& painter, const QPainterPath& path, const QPen& pen);

/// Whether a place is near enough to be painted: Qt takes very long for curves that reach far
/// outside the picture.
bool isWithinReach(const QRectF& area);
