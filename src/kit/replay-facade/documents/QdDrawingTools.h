#pragma once

#include <QColor>
#include <QList>
#include <QPainterPath>
#include <QRectF>
#include <QString>

#include "platform/view/pictures/Image.h"

class QPainter;
class QPen;

/// One annotation of a picture page: it takes its points one by one, and draws itself.
class QdDrawingTool {
public:
    virtual ~QdDrawingTool() = default;

    virtual void setInitialPoint(const QPointF& point) = 0;
    virtual void moveFromPoint(const QPointF& from, const QPointF& to) = 0;
    virtual bool isContaintPoint(const QPointF& point) const = 0; // whether a finger there hits it
    /// Leaves the painter changed.
    virtual void draw(QPainter& painter) const = 0;
    /// Lays the annotation out for another scale than the one that its points were taken at.
    virtual void reGetPath(float scale) = 0;

    QColor lineColor = Qt::black;
    double lineAlpha = 1;
    double lineWidth = 1;
    qint64 lineID = 0;
    int antype = 0; // the kind of its annotation
    QList<QPointF> pointAry;
    float tScale = 1;

protected:
    QPointF scaled(const QPointF& point, float scale) const { return point * scale / tScale; }
    QPen pen(Qt::PenCapStyle cap) const;
    void stroke(QPainter& painter, const QPainterPath& path, const QPen& pen) const;
};

class QdDrawingPenTool : public QdDrawingTool {
public:
    void setInitialPoint(const QPointF&) override {}
    void moveFromPoint(const QPointF& from, const QPointF& to) override;
    /// Adds a curve from the middle of the last step to the middle of this one; answers the
    /// rectangle around it.
    QRectF addPathPreviousPreviousPoint(const QPointF& beforePrevious, const QPointF& previous,
                                        const QPointF& current);
    bool isContaintPoint(const QPointF& point) const override;
    void draw(QPainter& painter) const override;
    void reGetPath(float scale) override;

private:
    QPainterPath path_;
};

/// Clears what lies under its stroke.
class QdDrawingEraserTool : public QdDrawingPenTool {
public:
    void draw(QPainter& painter) const override;
};

/// What reaches from the first of its points to the last.
class QdDrawingSpanTool : public QdDrawingTool {
public:
    void setInitialPoint(const QPointF& point) override;
    void moveFromPoint(const QPointF& from, const QPointF& to) override;
    void reGetPath(float scale) override;

    QPointF firstPoint;
    QPointF lastPoint;
};

class QdDrawingLineTool : public QdDrawingSpanTool {
public:
    bool isContaintPoint(const QPointF& point) const override;
    void draw(QPainter& painter) const override;

    int lineType = 0; // an OVAnnoLineEx::Style
};

class QdDrawingShapeTool : public QdDrawingSpanTool {
public:
    void draw(QPainter& painter) const override;

    bool fill = false;

protected:
    QRectF rect() const { return QRectF(firstPoint, lastPoint).normalized(); }
    virtual void addOutline(QPainterPath& path) const = 0;
};

class QdDrawingRectangleTool : public QdDrawingShapeTool {
public:
    bool isContaintPoint(const QPointF& point) const override;

protected:
    void addOutline(QPainterPath& path) const override { path.addRect(rect()); }
};

class QdDrawingEllipseTool : public QdDrawingShapeTool {
public:
    bool isContaintPoint(const QPointF& point) const override;

protected:
    void addOutline(QPainterPath& path) const override { path.addEllipse(rect()); }
};

/// A text. The first point is its corner, the second its width and height.
class QdDrawingWordTool : public QdDrawingTool {
public:
    void setInitialPoint(const QPointF& point) override { pointAry << point; }
    void moveFromPoint(const QPointF&, const QPointF& to) override { pointAry << to; }
    bool isContaintPoint(const QPointF& point) const override { return drawRect.contains(point); }
    void draw(QPainter& painter) const override;
    void reGetPath(float scale) override;

    QString drawString;
    double fontSize = 0;
    QRectF drawRect;
};

/// A picture that follows the finger.
class QdDrawingPointTool : public QdDrawingTool {
public:
    void setInitialPoint(const QPointF& point) override { pointAry << (drawPoint = point); }
    void moveFromPoint(const QPointF&, const QPointF& to) override { setInitialPoint(to); }
    bool isContaintPoint(const QPointF& point) const override;
    void draw(QPainter& painter) const override;
    void reGetPath(float scale) override { drawPoint = scaled(drawPoint, scale); }

    ui::Image drawImage;
    QPointF drawPoint;
};

/// Only remembers where it was used.
class QdDrawingCleanTool : public QdDrawingTool {
public:
    void setInitialPoint(const QPointF& point) override { tabPoint = point; }
    void moveFromPoint(const QPointF&, const QPointF& to) override { tabPoint = to; }
    bool isContaintPoint(const QPointF&) const override { return false; }
    void draw(QPainter&) const override {}
    void reGetPath(float) override {}

    QPointF tabPoint;
};

/// The teacher's pointer.
class QdDrawImageTool : public QdDrawingTool {
public:
    void setInitialPoint(const QPointF& point) override { drawPoint = point; }
    void moveFromPoint(const QPointF&, const QPointF&) override {}
    bool isContaintPoint(const QPointF&) const override { return false; }
    void draw(QPainter& painter) const override;
    void reGetPath(float) override {}

    int imgType = 0; // 0: the mouse's arrow, otherwise a handle
    QPointF drawPoint;
};
