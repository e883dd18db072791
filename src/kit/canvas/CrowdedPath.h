#pragma once

class QBrush;
class QPainter;
class QPainterPath;

/// Fills a path as the painter would, anti-aliased, in a time that grows with the length of its
/// edges. The painter's own way grows with the square of that, and takes half a second for a sine
/// wave of 120 periods. For few edges the painter is faster.
void fillCrowdedPath(QPainter& painter, const QPainterPath& path, const QBrush& brush);
