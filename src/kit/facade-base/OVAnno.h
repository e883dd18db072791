#pragma once

#include <QColor>
#include <QList>
#include <QRectF>
#include <QString>

// What a teacher draws on a page, in live classes and replays alike. Places and sizes are in the
// page's own units.

enum class AnnoType {
    Point = 1,
    FreePen = 2,
    Cleaner = 3,
    Text = 4,
    Circle = 5,
    Rect = 6,
    Line = 7,
    LineEx = 8,
    PointEx = 9,
    FreePenEx = 10,
};

/// Red is the lowest byte; the highest doesn't count.
inline QColor convertFromColor(quint32 color) {
    return {int(color & 0xFF), int(color >> 8 & 0xFF), int(color >> 16 & 0xFF)};
}

struct OVAnnoBase {
    virtual ~OVAnnoBase() = default;

    template <class Anno>
    const Anno* as() const {
        return dynamic_cast<const Anno*>(this);
    }
    template <class Anno>
    Anno* as() {
        return dynamic_cast<Anno*>(this);
    }

    bool isPointer() const { return type == AnnoType::Point || type == AnnoType::PointEx; }

    const AnnoType type;
    qint64 annoID = 0;
    quint32 pageID = 0;
    quint32 docID = 0;

protected:
    explicit OVAnnoBase(AnnoType kind) : type(kind) {}
};

/// All that is drawn with a line.
struct OVAnnoStroked : OVAnnoBase {
    quint8 lineSize = 0;
    QColor lineColor; // black while it is unset

protected:
    using OVAnnoBase::OVAnnoBase;
};

struct OVAnnoPoint : OVAnnoBase {
    explicit OVAnnoPoint(AnnoType kind = AnnoType::Point) : OVAnnoBase(kind) {}
    QPointF point;
};

struct OVAnnoPointEx : OVAnnoPoint {
    OVAnnoPointEx() : OVAnnoPoint(AnnoType::PointEx) {}
    quint8 pointType = 0;
};

struct OVAnnoFreePen : OVAnnoStroked {
    explicit OVAnnoFreePen(AnnoType kind = AnnoType::FreePen) : OVAnnoStroked(kind) {}
    QList<QPointF> points;
    bool isHighlight = false;
};

/// A stroke that may arrive in pieces.
struct OVAnnoFreePenEx : OVAnnoFreePen {
    enum Step : quint8 { Whole, Begin, Add, End };
    OVAnnoFreePenEx() : OVAnnoFreePen(AnnoType::FreePenEx) {}
    quint8 stepType = Whole;
};

struct OVAnnoCleaner : OVAnnoBase {
    OVAnnoCleaner() : OVAnnoBase(AnnoType::Cleaner) {}
    qint64 removedAnnoID = 0; // 0: all of the page
};

struct OVAnnoText : OVAnnoBase {
    OVAnnoText() : OVAnnoBase(AnnoType::Text) {}
    QColor textColor;
    quint8 fontSize = 0;
    QString text;
    QPointF point; // its top left corner
};

/// What is drawn into a rectangle, whose size may be negative.
struct OVAnnoShape : OVAnnoStroked {
    QRectF rect;

protected:
    using OVAnnoStroked::OVAnnoStroked;
};

struct OVAnnoCircle : OVAnnoShape {
    OVAnnoCircle() : OVAnnoShape(AnnoType::Circle) {}
};

struct OVAnnoRect : OVAnnoShape {
    OVAnnoRect() : OVAnnoShape(AnnoType::Rect) {}
};

struct OVAnnoLine : OVAnnoStroked {
    explicit OVAnnoLine(AnnoType kind = AnnoType::Line) : OVAnnoStroked(kind) {}
    QPointF startPoint;
    QPointF endPoint;
};

struct OVAnnoLineEx : OVAnnoLine {
    enum Style : quint8 { Plain, Dashed, Arrow };
    OVAnnoLineEx() : OVAnnoLine(AnnoType::LineEx) {}
    quint8 lineType = Plain;
};
