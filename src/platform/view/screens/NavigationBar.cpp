/*
 * Draws the top bar of a navigation stack: a fixed frame with a line at its lower edge, in which
 * the contents of the screens are exchanged. Each content gives its left and right items their
 * places first, and the title gets what remains. Whatever changes a content asks for a new layout.
 * During a page change two contents can lie in the bar together, until keepOnly() leaves one.
 */
#include "platform/view/screens/NavigationBar.h"

#include <QPainter>
#include <QPainterPath>
#include <algorithm>

namespace ui {
namespace {

constexpr double edge = 15;       // beside the outermost items
constexpr double gap = 10;        // between items
constexpr double backWidth = 52;  // easy to hit
constexpr double arrowInset = 12; // where the arrow begins in the back button

const QColor titleColor = rgb(51, 51, 51);

Image arrow() {
    return Image::painted({12, 21}, [](QPainter& painter) {
        QPainterPath path;
        path.moveTo(10.5, 1.5);
        path.lineTo(1.5, 10.5);
        path.lineTo(10.5, 19.5);
        painter.strokePath(path, QPen(titleColor, 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    });
}

} // namespace

Image& NavigationStack::backPicture() {
    static Image picture = arrow();
    return picture;
}

BarContent::BarContent()
    : middle_(add<View>()),
      back_(add<Button>(QRectF(0, 0, backWidth, 0))),
      title_(middle_->add<Label>(QRectF(), QString(), systemFont(18), titleColor)) {
    back_->setImage(NavigationStack::backPicture());
    back_->setContentAlignment(Alignment::Left);
    back_->setImageInsets({arrowInset, 0, 0, 0});
    title_->setAlignment(Alignment::Center);
    updateBack();
}

void BarContent::setTitle(const QString& title) {
    title_->setText(title);
    setNeedsLayout();
}

void BarContent::setTitleView(View* view) {
    if (view == titleView_) return;
    if (titleView_) titleView_->removeFromSuperview();
    titleView_ = view;
    title_->setHidden(view);
    if (view) middle_->addSubview(view);
    setNeedsLayout();
}

void BarContent::setLeftItems(std::vector<View*> items) {
    replace(left_, std::move(items));
    updateBack();
}

void BarContent::setRightItems(std::vector<View*> items) { replace(right_, std::move(items)); }

void BarContent::replace(std::vector<View*>& items, std::vector<View*> by) {
    for (View* item : items) {
        // An item that is in both lists stays in the bar; only those no longer wanted are taken
        // out.
        if (std::ranges::find(by, item) == by.end()) item->removeFromSuperview();
    }
    items = std::move(by);
    for (View* item : items) addSubview(item);
    setNeedsLayout();
}

void BarContent::setHidesBack(bool hides) {
    hidesBack_ = hides;
    updateBack();
}

void BarContent::setCanGoBack(bool can, std::function<void()> back) {
    canGoBack_ = can;
    back_->onTap = std::move(back);
    updateBack();
}

void BarContent::updateBack() {
    // Own left items take the place of the back button. It returns when setLeftItems() gets an
    // empty list, provided there is a way back and the screen does not hide it.
    back_->setHidden(!canGoBack_ || hidesBack_ || !left_.empty());
    setNeedsLayout();
}

void BarContent::moveTitle(double way, double alpha) {
    middle_->setX(way);
    setAlpha(alpha);
}

void BarContent::layoutSubviews() {
    const double middle = bounds().height() / 2;
    back_->setHeight(bounds().height());

    double left = back_->isHidden() ? 0 : backWidth;
    for (View* item : left_) {
        // The first item keeps 15 from the border, or 10 from the back button: its left side is
        // then at 52 + 10 = 62.
        left += left == 0 ? edge : gap;
        item->setCenter({left + item->width() / 2, middle});
        left = item->right();
    }
    double right = bounds().width();
    for (View* item : right_) {
        right -= right == bounds().width() ? edge : gap;
        item->setCenter({right - item->width() / 2, middle});
        right = item->left();
    }
    // The title is in the middle of the bar, as far as the items leave room there.
    View* title = titleView_ ? titleView_ : title_;
    const double room = std::max(0.0, right - left - 2 * gap);
    const double wanted = titleView_ ? title->width() : title_->sizeThatFits({}).width();
    const double width = std::min(wanted, room);
    // In a bar 320 wide with a back button, no items and a title of 200, the centred title would
    // start at 60, but the button pushes it to 62. The inner max keeps the limits in order when
    // there is no room at all.
    const double x = std::clamp((bounds().width() - width) / 2, left + gap,
                                std::max(left + gap, right - gap - width));
    // Only the size: the x that moveTitle() has set must survive a layout in the middle of a page
    // change.
    middle_->setSize(bounds().size());
    if (titleView_) {
        title->setCenter({x + width / 2, middle});
    } else {
        title->setFrame(x, 0, width, bounds().height());
    }
}

NavigationBar::NavigationBar()
    : View({0, 0, screenWidth(), navigationBarHeight}), room_(add<View>()), line_(add<View>()) {
    setBackgroundColor(Qt::white);
    line_->setBackgroundColor(rgb(229, 229, 229));
    layoutSubviews();
}

void NavigationBar::put(BarContent* content) {
    // Content that is already here may be on its way with a page, so its title and alpha are left
    // alone.
    if (!content->isInside(room_)) {
        room_->addSubview(content);
        content->setFrame(room_->bounds());
        content->moveTitle(0, 1);
    }
    content->layoutIfNeeded();
}

void NavigationBar::keepOnly(const BarContent* content) {
    // A copy, as detach() changes the list that is walked through.
    for (View* other : std::vector(room_->subviews())) {
        if (other != content) other->detach(); // its screen owns it
    }
}

void NavigationBar::layoutSubviews() {
    const double width = bounds().width();
    room_->setFrame(0, statusBandHeight, width, navigationBarHeight - statusBandHeight);
    line_->setFrame(0, navigationBarHeight - 1, width, 1);
    for (View* content : room_->subviews()) content->setSize(room_->size());
}

} // namespace ui
