#include <QPainter>
#include <cmath>

#include "platform/view/base/Animation.h"
#include "platform/view/scroll/TableView.h"

namespace ui {
namespace {

using namespace std::chrono_literals;

constexpr double margin = 15;
// A finger that only wants to scroll doesn't light up the rows it starts on.
constexpr auto pressDelay = 80ms;

Image accessoryImage(TableCell::Accessory accessory) {
    static const auto line = [](const QSizeF& size, const QColor& color, double width,
                                const std::vector<QPointF>& points) {
        return Image::painted(size, [=](QPainter& painter) {
            painter.setPen(QPen(color, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
            painter.drawPolyline(points.data(), int(points.size()));
        });
    };
    static const Image arrow = line({8, 13}, rgb(199, 199, 204), 2, {{1, 1}, {6.5, 6.5}, {1, 12}});
    static const Image check =
        line({14, 11}, rgb(52, 149, 232), 2, {{1, 5.5}, {5, 9.5}, {13, 1.5}});
    return accessory == TableCell::Accessory::Arrow ? arrow : check;
}

/// One line isn't shaped just to be measured: that would be paid for each row that scrolls in.
double textHeight(const Label& label, double width) {
    constexpr double lineHeight = 1.2; // of the font's size
    if (label.lines() != 1) return label.heightForWidth(width);
    return std::ceil(label.font().pixelSize() * lineHeight);
}

} // namespace

TableCell::TableCell(Style style) : style_(style), content_(add<View>()) {
    setBackgroundColor(Qt::white);
}

Label* TableCell::textLabel() {
    if (!textLabel_) textLabel_ = content_->add<Label>(QRectF(), QString(), systemFont(16));
    return textLabel_;
}

Label* TableCell::detailLabel() {
    if (detailLabel_) return detailLabel_;
    const bool below = style_ == Style::Subtitle;
    detailLabel_ =
        content_->add<Label>(QRectF(), QString(), systemFont(below ? 12 : 15), rgb(142, 142, 147),
                             below ? Alignment::Left : Alignment::Right);
    return detailLabel_;
}

ImageView* TableCell::imageView() {
    if (!imageView_) imageView_ = content_->add<ImageView>();
    return imageView_;
}

void TableCell::setAccessory(Accessory accessory) {
    if (accessory == accessory_) return; // as for most cells that are used again
    setAccessoryView(accessory == Accessory::None ? nullptr
                                                  : new ImageView(accessoryImage(accessory)));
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

void TableCell::setHighlightColor(const QColor& color) {
    highlightColor_ = color;
    showHighlight();
}

void TableCell::setHighlighted(bool highlighted) {
    highlighted_ = highlighted;
    showHighlight();
}

void TableCell::setSelected(bool selected) {
    selected_ = selected;
    showHighlight();
}

void TableCell::showHighlight() {
    const bool shown = (highlighted_ || selected_) && highlightColor_.alpha() > 0;
    if (!highlight_ && !shown) return;
    if (!highlight_) {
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
        accessoryView_->setCenter({width() - margin - accessoryView_->width() / 2, height() / 2});
        right = accessoryView_->x() - 10;
    }
    content_->setFrame(0, 0, right, height());

    double left = margin;
    if (imageView_ && !imageView_->image().isNull()) {
        const QSizeF size = imageView_->image().size().boundedTo({height(), height()});
        imageView_->setFrame(left, (height() - size.height()) / 2, size.width(), size.height());
        left = imageView_->right() + margin;
    }
    const double end = accessoryView_ ? right : right - margin;
    const double room = std::max(end - left, 0.0);
    const bool two = detailLabel_ && !detailLabel_->text().isEmpty();
    if (!two) {
        if (textLabel_) textLabel_->setFrame(left, 0, room, height());
        return;
    }
    if (style_ == Style::Subtitle) {
        const double upper = textHeight(*textLabel(), room);
        const double lower = textHeight(*detailLabel_, room);
        const double top = (height() - upper - lower - 3) / 2;
        textLabel_->setFrame(left, top, room, upper);
        detailLabel_->setFrame(left, top + upper + 3, room, lower);
        return;
    }
    const double text = std::min(textLabel()->sizeThatFits({room, 0}).width(), room);
    textLabel_->setFrame(left, 0, text, height());
    detailLabel_->setFrame(left + text + 8, 0, std::max(room - text - 8, 0.0), height());
}

void TableCell::touchBegan(const Touch&) {
    if (!table_ || !table_->canHighlight(*this)) return;
    press_.once(pressDelay, [this] { setHighlighted(true); });
}

void TableCell::touchMoved(const Touch& touch) {
    if (!contains(touch.position)) touchCancelled();
}

void TableCell::touchEnded(const Touch&) {
    if (!press_.isRunning() && !highlighted_) return;
    press_.stop();
    table_->tapped(*this);
}

void TableCell::touchCancelled() {
    press_.stop();
    if (highlighted_) setHighlighted(false);
}

} // namespace ui
