/*
 * Turns touches into a pressed state and taps, and draws a button whose title, colour, image and
 * background can differ by state. Touch handlers change the highlight, each real change of state
 * ends in stateChanged, and a release close enough goes through tap to onTap. Button answers a
 * change of state with a redraw, for which it looks up each part afresh and lays out image and
 * title again, so nothing of the layout is kept between frames.
 */
#include "platform/view/controls/Button.h"

#include <QPainter>
#include <cmath>

#include "platform/core/Callback.h"

namespace ui {
namespace {

constexpr double slip = 20;          // how far a finger may slip off a control, in points
constexpr double pressedAlpha = 0.5; // of what has no look of its own for being pressed

/// Where something of a size lies in a room, moved by its insets.
QRectF placed(const QRectF& room, const QSizeF& size, const QMarginsF& insets,
              Alignment alignment) {
    // Centred, an inset moves by half its size: 40 wide in a room of 100 with a left inset of 10
    // starts at 35, not 30. Aligned to an edge, it moves by the whole inset.
    double x = room.x() + (room.width() - size.width() + insets.left() - insets.right()) / 2;
    if (alignment == Alignment::Left) x = room.x() + insets.left();
    if (alignment == Alignment::Right) x = room.right() - size.width() - insets.right();
    const double y =
        room.y() + (room.height() - size.height() + insets.top() - insets.bottom()) / 2;
    return {QPointF(x, y), size};
}

} // namespace

void Control::setEnabled(bool enabled) {
    if (enabled == enabled_) return;
    enabled_ = enabled;
    // Set directly, so that stateChanged runs once for both changes.
    highlighted_ = false;
    stateChanged();
}

void Control::setSelected(bool selected) {
    if (selected == selected_) return;
    selected_ = selected;
    stateChanged();
}

void Control::setHighlighted(bool highlighted) {
    if (highlighted == highlighted_) return;
    highlighted_ = highlighted;
    stateChanged();
}

bool Control::contains(const QPointF& point) const {
    const double margin = hitMargin_;
    return bounds().adjusted(-margin, -margin, margin, margin).contains(point);
}

// Takes the larger of the slip and the hit margin: with a margin of 30 the finger may go 30 points
// away, with 5 still 20.
bool Control::isNear(const QPointF& point) const {
    return bounds().adjusted(-slip, -slip, slip, slip).contains(point) || contains(point);
}

// Asked again at the moment of the tap, as the control may have been disabled or hidden since the
// press began.
void Control::tap() {
    if (enabled_ && !isHidden()) tapped();
}

void Control::tapped() { call(onTap); }

// Sets the alpha outright, so one given to the control from outside is lost at its next change of
// state.
void Control::stateChanged() { setAlpha(highlighted_ && onTap ? pressedAlpha : 1); }

void Control::touchBegan(const Touch&) {
    if (!enabled_) return;
    setHighlighted(true);
    call(onDown);
}

// Slipping off only takes the highlight away; coming back before the release restores it, and the
// tap still counts.
void Control::touchMoved(const Touch& touch) {
    if (enabled_) setHighlighted(isNear(touch.position));
}

void Control::touchEnded(const Touch& touch) {
    // Cleared first, so that onTap finds the control no longer pressed.
    setHighlighted(false);
    if (isNear(touch.position)) tap();
}

void Control::touchCancelled() { setHighlighted(false); }

Button::Button(const QRectF& frame, const QString& title, const QFont& font, const QColor& color)
    : Control(frame), font_(font) {
    looks_[Normal].color = color;
    setTitle(title);
}

void Button::setTitle(const QString& title, State state) {
    looks_[state].title = title;
    setNeedsDisplay();
}

void Button::setTitleColor(const QColor& color, State state) {
    looks_[state].color = color;
    setNeedsDisplay();
}

void Button::setImage(const Image& image, State state) {
    looks_[state].image = image;
    setNeedsDisplay();
}

void Button::setBackgroundImage(const Image& image, State state) {
    looks_[state].background = image;
    setNeedsDisplay();
}

void Button::setFont(const QFont& font) {
    font_ = font;
    setNeedsDisplay();
}

void Button::setContentAlignment(Alignment alignment) {
    alignment_ = alignment;
    setNeedsDisplay();
}

void Button::setTitleInsets(const QMarginsF& insets) {
    titleInsets_ = insets;
    setNeedsDisplay();
}

void Button::setImageInsets(const QMarginsF& insets) {
    imageInsets_ = insets;
    setNeedsDisplay();
}

/// The look of the nearest state that has the thing in question.
const Button::Look& Button::look(bool (*has)(const Look&)) const {
    // Searched for one part at a time: a pressed button with only an image for Highlighted shows
    // that image with the title of Selected or Normal. Normal is the last resort, even if it lacks
    // the part.
    if (!isEnabled() && has(looks_[Disabled])) return looks_[Disabled];
    if (isHighlighted() && has(looks_[Highlighted])) return looks_[Highlighted];
    if (isSelected() && has(looks_[Selected])) return looks_[Selected];
    return looks_[Normal];
}

QString Button::title() const {
    return look([](const Look& look) { return !look.title.isNull(); }).title;
}

StyledText Button::shownTitle() const {
    const Look& colored = look([](const Look& look) { return look.color.isValid(); });
    return StyledText(title(), font_, colored.color);
}

const Image& Button::shownImage() const {
    return look([](const Look& look) { return !look.image.isNull(); }).image;
}

const Image& Button::shownBackground() const {
    return look([](const Look& look) { return !look.background.isNull(); }).background;
}

Button::Content Button::content() const {
    const StyledText title = shownTitle();
    const QSizeF image = shownImage().size();
    // What image and insets leave to the title. In a width of 100 with an image of 20, a title of
    // 90 is laid out again for 80. With no room left it keeps its first layout and may reach past
    // the bounds.
    const double most = width() - image.width() - titleInsets_.left() - titleInsets_.right();
    TextLayout text(title, 0, 1);
    if (text.size().width() > most && most > 0) text = TextLayout(title, most, 1);

    // Image and title are placed side by side as one, and then each moved by its own insets.
    const double both = image.width() + text.size().width();
    const auto place = [&](const QSizeF& size, double after, const QMarginsF& insets) {
        // Both get the joint width, so they start from the same x. In bounds of 100, an image of
        // 20 and a title of 40 make 60: the image lies at 20, the title at 40.
        const QRectF place = placed(bounds(), {both, size.height()}, insets, alignment_);
        return QRectF({place.x() + after, place.y()}, size);
    };
    return {place(image, 0, imageInsets_), place(text.size(), image.width(), titleInsets_), text};
}

QRectF Button::drawnArea() const {
    // Insets or a large image can push the content past the bounds, so the area joins them all and
    // is rounded outwards to whole points.
    const Content content = this->content();
    return (bounds() | content.image | content.title).toAlignedRect();
}

void Button::draw(QPainter& painter) {
    const Look& pressed = looks_[Highlighted];
    const bool hasPressedLook = !pressed.title.isNull() || pressed.color.isValid() ||
                                !pressed.image.isNull() || !pressed.background.isNull();
    // Set before anything is painted, so background, image and title fade alike. A single part
    // given for Highlighted, even just a colour, turns the fading off.
    if (isHighlighted() && !hasPressedLook) painter.setOpacity(pressedAlpha);
    shownBackground().paint(painter, bounds());
    const Content content = this->content();
    shownImage().paint(painter, content.image);
    content.text.draw(painter, content.title.topLeft());
}

QSizeF Button::sizeThatFits(const QSizeF&) const {
    const QSizeF image = shownImage().size();
    const QSizeF text = TextLayout(shownTitle(), 0, 1).size();
    // Insets are not counted. An image of 20 by 20 and a title of 35.2 by 18 need 56 by 20; a
    // background of 60 by 44 raises that to 60 by 44.
    const QSizeF content(std::ceil(image.width() + text.width()),
                         std::ceil(std::max(image.height(), text.height())));
    return content.expandedTo(shownBackground().size());
}

} // namespace ui
