#include "kit/canvas/PainterCanvas.h"

#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <map>

#include "kit/canvas/SwiftPaths.h"

using namespace page;

namespace {

QPointF toQt(Point p) { return {p.x, p.y}; }
QColor toQt(Colour c) { return {c.red, c.green, c.blue, c.alpha}; }
QTransform toQt(const Matrix& m) { return {m.a, m.b, m.c, m.d, m.tx, m.ty}; }

Matrix fromQt(const QTransform& t) {
    return {float(t.m11()), float(t.m12()), float(t.m21()),
            float(t.m22()), float(t.dx()),  float(t.dy())};
}

template <class T>
T& preparedAs(Prepared& prepared) {
    if (!prepared) prepared = std::make_shared<T>();
    return *static_cast<T*>(prepared.get());
}

const QPainterPath& toQt(const Path& path) {
    if (path.prepared) return preparedAs<QPainterPath>(path.prepared);

    auto& made = preparedAs<QPainterPath>(path.prepared);
    made.setFillRule(path.overlap() == Path::Overlap::isFilled ? Qt::WindingFill : Qt::OddEvenFill);
    for (const auto& [verb, control, to] : path.segments()) {
        switch (verb) {
            case Path::Verb::move:
                made.moveTo(toQt(to));
                break;
            case Path::Verb::line:
                made.lineTo(toQt(to));
                break;
            case Path::Verb::curve:
                made.quadTo(toQt(control), toQt(to));
                break;
        }
    }
    return made;
}

QBrush gradientBrush(const Gradient& fill, const ColourTransform& colours) {
    constexpr float reach = Gradient::reach;
    QGradient gradient = QLinearGradient(-reach, 0, reach, 0);
    if (fill.radial) gradient = QRadialGradient({0, 0}, reach, {fill.focus * reach, 0});
    constexpr QGradient::Spread spreads[]{QGradient::PadSpread, QGradient::ReflectSpread,
                                          QGradient::RepeatSpread};
    gradient.setSpread(spreads[int(fill.spread)]);
    // As the format mixes them: a clear stop's own colour counts too.
    gradient.setInterpolationMode(QGradient::ComponentInterpolation);

    // Two stops at one place make a hard edge, of which Qt would keep only the second.
    qreal last = -1;
    for (const auto& [position, colour] : fill.stops) {
        last = std::min(std::max<qreal>(position, last + 1e-4), 1.);
        gradient.setColorAt(last, toQt(colours.map(colour)));
    }
    QBrush brush(gradient);
    brush.setTransform(toQt(fill.matrix));
    return brush;
}

/// The painter looks at four pixels for each that it draws, which tears small print apart when a
/// picture shrinks much. Such a picture is halved first, as often as needed, and kept so.
QImage imageFor(const Bitmap& bitmap, float scale) {
    QImage whole(reinterpret_cast<const uchar*>(bitmap.pixels.data()), bitmap.columns(),
                 bitmap.rows(),
                 bitmap.opaque ? QImage::Format_RGB32 : QImage::Format_ARGB32_Premultiplied);
    QSize size = whole.size();
    scale *= float(bitmap.reduction);
    for (; scale < 0.6f && size != QSize(1, 1); scale *= 2) size = (size / 2).expandedTo({1, 1});
    if (size == whole.size()) return whole;

    QImage& reduced =
        preparedAs<std::map<int, QImage>>(bitmap.prepared)[size.width() + size.height()];
    if (reduced.isNull()) {
        reduced = whole.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    }
    return reduced;
}

QImage recoloured(const QImage& original, const ColourTransform& colours) {
    QImage image = original.convertToFormat(QImage::Format_ARGB32);
    const std::span pixels(reinterpret_cast<QRgb*>(image.bits()), image.sizeInBytes() / 4);
    for (QRgb& pixel : pixels) {
        const Colour mapped = colours.map({uint8_t(qRed(pixel)), uint8_t(qGreen(pixel)),
                                           uint8_t(qBlue(pixel)), uint8_t(qAlpha(pixel))});
        pixel = qRgba(mapped.red, mapped.green, mapped.blue, mapped.alpha);
    }
    return image;
}

/// Also sets how the painter is to draw with it.
QBrush bitmapBrush(QPainter& painter, const BitmapFill& fill, const ColourTransform& colours) {
    const Bitmap& bitmap = *fill.bitmap;
    if (bitmap.pixels.empty()) return {};

    QImage image = imageFor(bitmap, (fromQt(painter.deviceTransform()) * fill.matrix).scale());
    if (colours.onlyFades()) painter.setOpacity(colours.multiply[3]);
    else image = recoloured(image, colours);
    painter.setRenderHint(QPainter::SmoothPixmapTransform, fill.smooth);

    QBrush brush(image);
    brush.setTransform(
        QTransform::fromScale(qreal(bitmap.columns()) * bitmap.reduction / image.width(),
                              qreal(bitmap.rows()) * bitmap.reduction / image.height()) *
        toQt(fill.matrix));
    return brush;
}

QBrush brushFor(QPainter& painter, const Fill& fill, const ColourTransform& colours) {
    if (painter.opacity() != 1) painter.setOpacity(1);
    if (const auto* colour = std::get_if<Colour>(&fill)) return toQt(colours.map(*colour));
    if (const auto* gradient = std::get_if<Gradient>(&fill)) {
        return gradientBrush(*gradient, colours);
    }
    return bitmapBrush(painter, std::get<BitmapFill>(fill), colours);
}

bool isOpaque(const Fill& fill, const ColourTransform& colours) {
    const auto isSolid = [&](Colour colour) { return colours.map(colour).alpha == 255; };
    if (const auto* colour = std::get_if<Colour>(&fill)) return isSolid(*colour);
    if (const auto* gradient = std::get_if<Gradient>(&fill))
        return std::ranges::all_of(gradient->stops, isSolid, &Gradient::Stop::colour);
    return std::get<BitmapFill>(fill).bitmap->solid && isSolid({0, 0, 0, 255});
}

/// The parts of a path that are upright boxes, in pixels. None if it has other edges.
std::vector<QRectF> boxesOf(const QPainterPath& path, const QTransform& toDevice) {
    if (toDevice.isRotating()) return {};
    QPointF last;
    for (int i = 0; i < path.elementCount(); ++i) {
        const auto to = path.elementAt(i);
        const QPointF way = to - std::exchange(last, to);
        if (to.isCurveTo() || (to.isLineTo() && way.x() != 0 && way.y() != 0)) return {};
    }
    std::vector<QRectF> boxes;
    for (const QPolygonF& outline : path.toSubpathPolygons(toDevice)) {
        const QRectF box = outline.boundingRect();
        const auto isOnEdge = [&](QPointF p) {
            return p.x() == box.left() || p.x() == box.right() || p.y() == box.top() ||
                   p.y() == box.bottom();
        };
        if (!std::ranges::all_of(outline, isOnEdge)) return {};
        boxes.push_back(box);
    }
    return boxes;
}

/// A box across one direction, in pixels.
struct Span {
    qreal begin, end;

    qreal size() const { return end - begin; }

    /// Ends at whole pixels where the other meets this one within a pixel. Lines between boxes keep
    /// their weight.
    void closeSeam(const Span& mine, const Span& other) {
        constexpr qreal apart = 0.15;  // as files round places
        constexpr qreal astray = 0.01; // as matrices do
        const qreal thinner = std::min(mine.size(), other.size());
        const qreal thicker = std::max(mine.size(), other.size());
        if (thinner < 8 && thinner < thicker / 4) return;
        const auto meet = [](qreal before, qreal behind) {
            return behind - before < apart && before - behind < 1;
        };
        if (meet(other.end, mine.begin)) begin = std::floor(mine.begin + astray);
        if (meet(mine.end, other.begin)) end = std::ceil(mine.end - astray);
    }
};

/// That is longer than a pixel.
bool haveCommonPart(const Span& a, const Span& b) {
    return std::min(a.end, b.end) - std::max(a.begin, b.begin) > 1;
}

Span across(const QRectF& box) { return {box.left(), box.right()}; }
Span down(const QRectF& box) { return {box.top(), box.bottom()}; }

/// Many files let a picture repeat that is seen only once.
bool isSeenOnce(const QPainterPath& path, const QBrush& brush) {
    return QRectF(brush.textureImage().rect())
        .adjusted(-1, -1, 1, 1)
        .contains(brush.transform().inverted().mapRect(path.controlPointRect()));
}

/// A picture that is an upright rectangle of its own, as nearly all are, is drawn faster as an
/// image.
bool drawAsImage(QPainter& painter, const QPainterPath& path, const QBrush& brush) {
    const QImage image = brush.textureImage();
    const QRectF target = path.controlPointRect();
    const QTransform toPath = brush.transform();
    if (path.elementCount() != 5 || boxesOf(path, {}).empty() || toPath.isRotating() ||
        toPath.m11() <= 0 || toPath.m22() <= 0) {
        return false;
    }
    const QRectF source = toPath.inverted().mapRect(target);
    if (!QRectF(image.rect()).adjusted(-1, -1, 1, 1).contains(source)) return false;

    painter.drawImage(target, image, source & image.rect());
    return true;
}

/// A brush repeats its picture, so that each edge would get a line of the opposite one's colour.
/// This one holds the picture as it is seen in that area, and goes on with its last pixels.
QBrush withoutRepeating(const QPainter& painter, const QRectF& area, const QBrush& brush) {
    const QTransform toDevice = painter.deviceTransform();
    const QRectF device(0, 0, painter.device()->width(), painter.device()->height());
    const QRectF place = toDevice.mapRect(area);
    const QRect box = (place & device).toAlignedRect();
    const bool isFinite = place.width() < 1e9 && place.height() < 1e9; // matrices can overflow
    if (!isFinite || box.isEmpty()) return {};

    QImage seen(box.size(), QImage::Format_ARGB32_Premultiplied);
    seen.fill(Qt::transparent);
    QPainter inside(&seen);
    inside.setRenderHint(QPainter::SmoothPixmapTransform,
                         painter.testRenderHint(QPainter::SmoothPixmapTransform));
    inside.setCompositionMode(QPainter::CompositionMode_Source);
    inside.setTransform(brush.transform() * toDevice *
                        QTransform::fromTranslate(-box.x(), -box.y()));

    const QImage image = brush.textureImage();
    const QRectF all = inside.transform().inverted().mapRect(QRectF(seen.rect())) | image.rect();
    struct Strip {
        qreal to, toEnd, from, fromEnd;
    };
    const auto strips = [](qreal begin, qreal end, qreal size) {
        return std::array<Strip, 3>{
            {{begin, 1, 0, 1}, {size - 1, end, size - 1, size}, {0, size, 0, size}}};
    };
    for (const Strip& x : strips(all.left(), all.right(), image.width())) {
        for (const Strip& y : strips(all.top(), all.bottom(), image.height())) {
            inside.drawImage(QRectF(QPointF(x.to, y.to), QPointF(x.toEnd, y.toEnd)), image,
                             QRectF(QPointF(x.from, y.from), QPointF(x.fromEnd, y.fromEnd)));
        }
    }
    inside.end();

    QBrush once(seen);
    once.setTransform(QTransform::fromTranslate(box.x(), box.y()) * toDevice.inverted());
    return once;
}

} // namespace

PainterCanvas::PainterCanvas(QPainter& painter)
    : painter_(painter), base_(fromQt(painter.worldTransform())) {
    painter_.save();
    painter_.setRenderHint(QPainter::Antialiasing);
}

PainterCanvas::~PainterCanvas() { painter_.restore(); }

void PainterCanvas::clear(Colour colour) {
    painter_.setWorldTransform({});
    painter_.setOpacity(1);
    painter_.fillRect(painter_.window(), toQt(colour));
}

void PainterCanvas::fillPath(const PlacedPath& path, const Fill& fill,
                             const ColourTransform& colours) {
    place(path.matrix);
    QBrush brush = brushFor(painter_, fill, colours);
    if (brush.style() == Qt::NoBrush) return;

    const QPainterPath outline = withoutSeams(toQt(*path.path), isOpaque(fill, colours));
    const auto* picture = std::get_if<BitmapFill>(&fill);
    if (picture && (!picture->repeats || isSeenOnce(toQt(*path.path), brush))) {
        if (drawAsImage(painter_, outline, brush)) return;
        brush = withoutRepeating(painter_, outline.controlPointRect(), brush);
    }
    fillSwiftly(painter_, outline, brush);
}

/// Boxes that meet within a pixel each cover a part of it, and what lies behind them would shine
/// through as a thin line. So the later one takes the whole pixel. Not if it is half-transparent,
/// as both would be seen there, nor where its shape has another box, as two of them make a hole.
QPainterPath PainterCanvas::withoutSeams(const QPainterPath& path, bool isOpaque) {
    constexpr size_t mostBoxes = 1000; // each is compared with those before
    const QTransform toDevice = painter_.deviceTransform();
    const std::vector<QRectF> boxes = boxesOf(path, toDevice);
    if (boxes.empty() || boxes_.size() + boxes.size() > mostBoxes) return path;
    const size_t before = boxes_.size();
    boxes_.insert(boxes_.end(), boxes.begin(), boxes.end());
    if (!isOpaque) return path;

    QPainterPath closed;
    closed.setFillRule(path.fillRule());
    for (const QRectF& box : boxes) {
        Span x = across(box), y = down(box);
        for (const QRectF& other : std::span(boxes_).first(before)) {
            if (haveCommonPart(down(box), down(other))) x.closeSeam(across(box), across(other));
            if (haveCommonPart(across(box), across(other))) y.closeSeam(down(box), down(other));
        }
        const QRectF whole = box | QRectF(QPointF(x.begin, y.begin), QPointF(x.end, y.end));
        const auto coversMoreOf = [&](const QRectF& own) { return (whole & own) != (box & own); };
        if (whole != box && std::ranges::any_of(boxes, coversMoreOf)) return path;
        closed.addRect(whole);
    }
    return toDevice.inverted().map(closed);
}

void PainterCanvas::strokePath(const PlacedPath& path, const Stroke& stroke, const Fill& fill,
                               const ColourTransform& colours) {
    constexpr Qt::PenCapStyle caps[]{Qt::RoundCap, Qt::FlatCap, Qt::SquareCap};
    constexpr Qt::PenJoinStyle joins[]{Qt::RoundJoin, Qt::BevelJoin, Qt::MiterJoin};

    place(path.matrix);
    const bool hairline = stroke.width * pixelsPerUnit() <= 1;
    QPen pen(brushFor(painter_, fill, colours), hairline ? 0 : stroke.width, Qt::SolidLine,
             caps[int(stroke.cap)], joins[int(stroke.join)]);
    pen.setMiterLimit(stroke.miterLimit);
    strokeSwiftly(painter_, toQt(*path.path), pen);
}

void PainterCanvas::pushClip(std::span<const PlacedPath> paths) {
    QPainterPath inside;
    inside.setFillRule(paths.size() == 1 ? toQt(*paths[0].path).fillRule() : Qt::WindingFill);
    for (const auto& [path, matrix] : paths) inside.addPath(toQt(matrix).map(toQt(*path)));

    painter_.save();
    place({});
    if (inside.isEmpty()) painter_.setClipRect(QRect(), Qt::IntersectClip);
    else painter_.setClipPath(inside, Qt::IntersectClip);
}

void PainterCanvas::popClip() { painter_.restore(); }

float PainterCanvas::pixelsPerUnit() const { return fromQt(painter_.deviceTransform()).scale(); }

void PainterCanvas::place(const Matrix& matrix) {
    painter_.setWorldTransform(toQt(base_ * matrix));
}
