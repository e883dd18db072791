#pragma once

class QBrush;
class QPainter;
class QPainterPath;
class QPen;

/// Both functions draw a path as the painter does, anti-aliased, in a time that grows with the
/// length of its edges. The painter's own way grows with the square of that where they cross each
/// other, and takes ten seconds for a scribble of 2,000 points; for few edges it is the faster one,
/// and taken. The painter's composition mode has to leave what is under clear pixels as it is.
void fillSwiftly(QPainter& painter, const QPainterPath& path, const QBrush& brush);
void strokeSwiftly(QPainter& painter, const QPainterPath& path, const QPen& pen);
