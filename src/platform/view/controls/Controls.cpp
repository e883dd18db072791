/*
 * Draws and runs four small controls: a slider, a segmented control, page dots and a turning
 * wheel. The first two take touches and tell their owner through callbacks only what the finger
 * changed; values set by code redraw without a report. The slider turns a touch into a value and
 * the value back into the place of its thumb, so both directions must use the same thumb width.
 * The dots and the wheel take no touches and just draw their counters.
 */
#include "platform/view/controls/Controls.h"

#include <QPainter>
#include <QPainterPath>
#include <cmath>
#include <numbers>

#include "platform/core/Callback.h"
#include "platform/view/base/Window.h"
#include "platform/view/text/TextLayout.h"

namespace ui {

using namespace std::chrono_literals;

static const QColor blue = rgb(52, 149, 232);

// Slider

Slider::Slider(const QRectF& frame) : View(frame) {
    // Made once and shared by all sliders. Both pictures are 28 points square, though the knobs
    // differ, so that the middle of the thumb stays put when it is pressed.
    static const auto knob = [](double radius) {
        return Image::painted({28, 28}, [radius](QPainter& painter) {
            painter.setPen(Qt::NoPen);
            painter.setBrush(rgb(0, 0, 0, 0.08));
            painter.drawEllipse(QPointF(14, 15), radius + 1, radius + 1);
            painter.setPen(QPen(rgb(0, 0, 0, 0.12), 0.5));
            painter.setBrush(Qt::white);
            painter.drawEllipse(QPointF(14, 14), radius, radius);
        });
    };
    static const Image normal = knob(10);
    static const Image pressed = knob(12);
    setThumb(normal, pressed);
}

void Slider::setEnd(double end) {
    end_ = std::max(end, 0.0);
    setValue(value_);
    // Needed besides setValue, which compares pixels with the new end already in place: with value
    // 5 and the end going from 10 to 20 it sees no move, yet the thumb belongs elsewhere.
    setNeedsDisplay();
}

void Slider::setValue(double value) {
    // clamp would let a NaN through. Infinity becomes 0 too, not the end.
    value = std::isfinite(value) ? std::clamp(value, 0.0, end_) : 0;
    // A player tells its position far more often than the thumb reaches another pixel.
    const auto pixel = [this] { return qRound(thumbCenter() * Window::shared().pixelsPerPoint()); };
    const int before = pixel();
    value_ = value;
    // With 200 points of way, 2 pixels a point and an end of 100, a redraw comes about once per
    // 0.25 of value. The value itself is kept exactly.
    if (pixel() != before) setNeedsDisplay();
}

void Slider::setThumb(const Image& normal, const Image& pressed) {
    thumb_ = normal;
    pressedThumb_ = pressed;
    setNeedsDisplay();
}

void Slider::setEnabled(bool enabled) {
    enabled_ = enabled;
    // Ends a drag under way, and onRelease is told as if the finger had left.
    if (!enabled) touchCancelled();
    setNeedsDisplay();
}

const Image& Slider::thumb() const {
    return dragging_ && !pressedThumb_.isNull() ? pressedThumb_ : thumb_;
}

double Slider::thumbCenter() const {
    // Measured by the normal picture even while pressed, so a pressed one of another size doesn't
    // shift the scale. For a width of 228, a thumb of 28 and a value of 25 of 100, the middle is
    // at 14 + 0.25 * 200 = 64.
    const double half = thumb_.width() / 2;
    const double part = end_ > 0 ? value_ / end_ : 0;
    return half + part * (width() - 2 * half);
}

QRectF Slider::thumbRect() const {
    QRectF rect({0, 0}, thumb().size());
    rect.moveCenter({thumbCenter(), height() / 2});
    return rect;
}

QRectF Slider::drawnArea() const { return (bounds() | thumbRect()).toAlignedRect(); }

void Slider::touchBegan(const Touch& touch) {
    if (!enabled_) return;
    // A thumb beside the finger comes to it; one below the finger stays where it is.
    grip_ = thumbCenter() - touch.position.x();
    // With the thumb's middle at 64 and its width 28, a touch at 60 keeps a grip of 4 and changes
    // nothing; a touch at 100 is 36 away, so the grip is dropped and the thumb jumps there.
    if (std::abs(grip_) > thumb_.width() / 2) grip_ = 0;
    dragging_ = true;
    setNeedsDisplay();
    // Comes before the first onChange. Should it disable the slider, dragging_ is false again and
    // touchMoved does nothing.
    call(onDown);
    touchMoved(touch);
}

void Slider::touchMoved(const Touch& touch) {
    const double way = width() - thumb_.width();
    // Without way there is nothing to divide by: the slider is no wider than its thumb.
    if (!dragging_ || way <= 0) return;
    const double before = value_;
    const double at = touch.position.x() + grip_ - thumb_.width() / 2;
    setValue(at / way * end_);
    // Compared after the cut to the range, so a finger moving on beyond an end reports nothing
    // more.
    if (value_ != before) call(onChange, value_);
}

void Slider::touchEnded(const Touch&) { touchCancelled(); }

void Slider::touchCancelled() {
    // Makes for one onRelease per drag, also when the slider is disabled first and the finger
    // lifted later. It is cleared before the call, so isDragging is already false there.
    if (!std::exchange(dragging_, false)) return;
    setNeedsDisplay();
    call(onRelease, value_);
}

void Slider::draw(QPainter& painter) {
    const double middle = height() / 2;
    const double center = thumbCenter();
    const double half = thumb_.width() / 2;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(enabled_ ? 1 : 0.5);
    painter.setPen(QPen(rgb(183, 183, 183), 2, Qt::SolidLine, Qt::RoundCap));
    painter.drawLine(QPointF(std::min(half, 3.0), middle),
                     QPointF(width() - std::min(half, 3.0), middle));
    painter.setPen(QPen(blue, 2, Qt::SolidLine, Qt::RoundCap));
    painter.drawLine(QPointF(std::min(half, 3.0), middle), QPointF(center, middle));
    // Only the lines fade when disabled; the thumb is drawn in full.
    painter.setOpacity(1);
    thumb().paint(painter, thumbRect());
}

// Segmented control

SegmentedControl::SegmentedControl(const QRectF& frame, const QStringList& titles)
    : View(frame), titles_(titles) {}

void SegmentedControl::setSelected(int index) {
    if (index == selected_) return;
    selected_ = index;
    setNeedsDisplay();
}

void SegmentedControl::touchEnded(const Touch& touch) {
    // Only the place of the release counts, and without any slip: lifted outside, the touch
    // chooses nothing.
    if (titles_.isEmpty() || !contains(touch.position)) return;
    // For three titles over 300 points, x = 150 gives 1. The right edge itself gives 3 and is cut
    // to 2.
    const int index = std::clamp(int(touch.position.x() / width() * double(titles_.size())), 0,
                                 int(titles_.size()) - 1);
    if (index == selected_) return;
    setSelected(index);
    call(onChange, index);
}

void SegmentedControl::draw(QPainter& painter) {
    constexpr double line = 1;
    constexpr double radius = 4;
    constexpr double margin = 3; // beside a title
    // Half a line inwards, so that the stroke stays within the bounds.
    const QRectF box = bounds().adjusted(line / 2, line / 2, -line / 2, -line / 2);
    const double each = width() / double(titles_.size());
    QPainterPath outline;
    outline.addRoundedRect(box, radius, radius);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setFont(systemFont(13));
    for (int index = 0; index < titles_.size(); ++index) {
        const QRectF segment(index * each, 0, each, height());
        const bool chosen = index == selected_;
        if (chosen) {
            painter.save();
            // Fills the whole outline but lets only this segment through, which keeps the outer
            // corners of the first and last one round.
            painter.setClipRect(segment);
            painter.fillPath(outline, blue);
            painter.restore();
        }
        painter.setPen(chosen ? Qt::white : blue);
        painter.drawText(segment, Qt::AlignCenter,
                         painter.fontMetrics().elidedText(titles_[index], Qt::ElideRight,
                                                          int(each - 2 * margin)));
        painter.setPen(QPen(blue, line));
        if (index) painter.drawLine(segment.topLeft(), segment.bottomLeft());
    }
    painter.setPen(QPen(blue, line));
    painter.drawPath(outline);
}

// Page control

void PageControl::setPages(int pages) {
    pages_ = std::max(pages, 0);
    setNeedsDisplay();
}

// A page without a dot is accepted, and then none is marked.
void PageControl::setCurrentPage(int page) {
    if (page == current_) return;
    current_ = page;
    setNeedsDisplay();
}

void PageControl::setColors(const QColor& others, const QColor& current) {
    others_ = others;
    currentColor_ = current;
    setNeedsDisplay();
}

void PageControl::draw(QPainter& painter) {
    constexpr double radius = 3.5;
    constexpr double apart = 16;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    // Centres the row: three pages in a width of 100 start at 34 and go on to 50 and 66.
    const double first = width() / 2 - (pages_ - 1) * apart / 2;
    for (int page = 0; page < pages_; ++page) {
        painter.setBrush(page == current_ ? currentColor_ : others_);
        painter.drawEllipse(QPointF(first + page * apart, height() / 2), radius, radius);
    }
}

// Activity indicator

ActivityIndicator::ActivityIndicator(double size, const QColor& color)
    : View({0, 0, size, size}), color_(color) {
    setTouchable(false);
}

void ActivityIndicator::start() {
    // A second start must not begin the timer's interval anew.
    if (isRunning()) return;
    timer_.every(83ms, [this] {
        ++step_;
        setNeedsDisplay();
    });
    // Shows the wheel at once rather than after the first 83 ms. Twelve such steps make a turn of
    // about a second.
    setNeedsDisplay();
}

void ActivityIndicator::stop() {
    timer_.stop();
    setNeedsDisplay();
}

void ActivityIndicator::draw(QPainter& painter) {
    constexpr int spokes = 12;
    const double radius = std::min(width(), height()) / 2;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(width() / 2, height() / 2);
    for (int spoke = 0; spoke < spokes; ++spoke) {
        const double angle = 2 * std::numbers::pi * spoke / spokes;
        const QPointF out(std::sin(angle), -std::cos(angle));
        // Steps since the wheel's head passed this spoke. The second modulo mends negative
        // remainders: step 1 and spoke 3 give -2, and so 10.
        const int age = ((step_ - spoke) % spokes + spokes) % spokes;
        QColor color = color_;
        // Fades by 0.085 a step down to 0.15, which is reached at age 10.
        color.setAlphaF(color.alphaF() * std::max(1 - float(age) * 0.085f, 0.15f));
        painter.setPen(QPen(color, radius / 6, Qt::SolidLine, Qt::RoundCap));
        painter.drawLine(out * radius * 0.5, out * radius * 0.9);
    }
}

} // namespace ui
