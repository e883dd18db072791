/*
 * Lays out a table row from parts that are made when first needed: label, image, accessory,
 * highlight and separator. A touch starts a short timer that lights the row up; lifting the finger
 * passes the tap to the table, while leaving the row or a cancelled touch takes the light away.
 */
#include <QPainter>

#include "platform/view/base/Animation.h"
#include "platform/view/scroll/TableView.h"

namespace ui {
namespace {

using namespace std::chrono_literals;

constexpr double margin = 15;
// A finger that only wants to scroll doesn't light up the rows it starts on.
constexpr auto pressDelay = 80ms;

Image arrow() {
    static const Image image = Image::painted({8, 13}, [](QPainter& painter) {
        painter.setPen(QPen(rgb(199, 199, 204), 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.drawPolyline(QPolygonF({{1, 1}, {6.5, 6.5}, {1, 12}}));
    });
    return image;
}

} // namespace

TableCell::TableCell() : content_(add<View>()) { setBackgroundColor(Qt::white); }

Label* TableCell::textLabel() {
    if (!textLabel_) textLabel_ = content_->add<Label>(QRectF(), QString(), systemFont(16));
    return textLabel_;
}

ImageView* TableCell::imageView() {
    if (!imageView_) imageView_ = content_->add<ImageView>();
    return imageView_;
}

void TableCell::setAccessory(Accessory accessory) {
    if (accessory == accessory_) return; // as for most cells that are used again
    setAccessoryView(accessory == Accessory::None ? nullptr : new ImageView(arrow()));
    // Set last, because setAccessoryView() clears it. After a view of the caller's own it is
    // empty, so even None differs from it and takes that view away.
    accessory_ = accessory;
}

void TableCell::setAccessoryView(View* view) {
    accessory_.reset();
    if (view == accessoryView_) return;
    if (accessoryView_) accessoryView_->removeFromSuperview();
    accessoryView_ = view;
    if (view) addSubview(view);
    setNeedsLayout();
}

void TableCell::setHighlighted(bool highlighted) {
    // Kept even if the colour is transparent and nothing shows, since touchEnded() goes by it.
    highlighted_ = highlighted;
    const bool shown = highlighted && highlightColor_.alpha() > 0;
    if (!highlight_ && !shown) return;
    if (!highlight_) {
        // Being made inside an animation must not make the view grow into place; only its colour
        // and alpha below may be animated. It goes in at 0 to lie behind the content.
        withoutAnimation([this] {
            highlight_ = new View(bounds());
            highlight_->setStretch(FlexibleWidth | FlexibleHeight);
            highlight_->setTouchable(false);
            insertSubview(highlight_, 0);
        });
    }
    highlight_->setBackgroundColor(highlightColor_);
    highlight_->setAlpha(shown ? 1 : 0);
}

void TableCell::setSeparator(bool shown, double leftInset, const QColor& color) {
    if (!shown && !separator_) return;
    if (!separator_) {
        separator_ = add<View>();
        separator_->setTouchable(false);
    }
    separator_->setHidden(!shown);
    separator_->setBackgroundColor(color);
    // One pixel high, and on a whole one on every screen.
    separator_->setFrame(leftInset, height() - 1, width() - leftInset, 0.5);
}

void TableCell::layoutSubviews() {
    double right = width();
    if (accessoryView_) {
        // In a 320 wide cell an 8 wide arrow is centred at 301 and starts at 297, so the content
        // ends at 287. Without an accessory the text ends at 305.
        accessoryView_->setCenter({width() - margin - accessoryView_->width() / 2, height() / 2});
        right = accessoryView_->x() - 10;
    }
    content_->setFrame(0, 0, right, height());

    double left = margin;
    if (imageView_ && !imageView_->image().isNull()) {
        // Neither side gets larger than the row is high: 60 x 30 in a 44 high row becomes 44 x 30.
        const QSizeF size = imageView_->image().size().boundedTo({height(), height()});
        imageView_->setFrame(left, (height() - size.height()) / 2, size.width(), size.height());
        left = imageView_->right() + margin;
    }
    const double end = accessoryView_ ? right : right - margin;
    if (textLabel_) textLabel_->setFrame(left, 0, std::max(end - left, 0.0), height());
}

void TableCell::touchBegan(const Touch&) {
    if (!table_ || !table_->canHighlight(*this)) return;
    press_.once(pressDelay, [this] { setHighlighted(true); });
}

void TableCell::touchMoved(const Touch& touch) {
    if (!contains(touch.position)) touchCancelled();
}

void TableCell::touchEnded(const Touch&) {
    // A quick tap ends before the delay is over and counts too. After touchCancelled() neither
    // holds, so lifting the finger outside does nothing.
    if (!press_.isRunning() && !highlighted_) return;
    press_.stop();
    table_->tapped(*this);
}

void TableCell::touchCancelled() {
    press_.stop();
    if (highlighted_) setHighlighted(false);
}

} // namespace ui
