/*
 * Draws a row of tabs and switches between the screens behind them. A tap on an item goes through
 * onSelect to TabScreen::select, which moves the index and, while the tab screen is shown, lets
 * showSelected hand over from the old screen to the new one. The tabs and the index live in the
 * screen, because the bar exists only once loadView has run; they are passed on to the bar when it
 * is made and when they change.
 */
#include <QPainter>
#include <algorithm>

#include "platform/core/Callback.h"
#include "platform/core/Clock.h"
#include "platform/view/screens/TabBar.h"

namespace ui {
namespace {

// Both count from the top of an item: a picture 26 high covers 6 to 32 and leaves 2 above the
// title.
constexpr double pictureMiddle = 19;
constexpr double titleTop = 34;

} // namespace

class TabBar::Item : public Control {
public:
    explicit Item(const TabScreen::Tab& tab)
        : title_(tab.title), image_(tab.image), selected_(tab.selectedImage) {}

    QString shownText() const override { return title_; }

protected:
    bool draws() const override { return true; }
    void stateChanged() override { setNeedsDisplay(); }

    void draw(QPainter& painter) override {
        // A tab without a picture for the selected state keeps its normal one, and only the
        // title's colour shows the choice.
        const Image& image = isSelected() && !selected_.isNull() ? selected_ : image_;
        QRectF place({0, 0}, image.size());
        place.moveCenter({width() / 2, pictureMiddle});
        image.paint(painter, place);
        const QColor color = isSelected() ? rgb(52, 149, 232) : rgb(153, 153, 153);
        const StyledText text(title_, systemFont(10), color);
        const TextLayout title(text, 0, 1);
        title.draw(painter, {(width() - title.size().width()) / 2, titleTop});
    }

private:
    QString title_;
    Image image_;
    Image selected_;
};

TabBar::TabBar() : line_(add<View>()) {
    setBackgroundColor(rgb(250, 250, 250));
    line_->setBackgroundColor(rgb(210, 210, 210));
}

void TabBar::setTabs(const std::vector<TabScreen::Tab>& tabs) {
    for (Item* item : std::exchange(items_, {})) item->removeFromSuperview();
    for (const auto& tab : tabs) {
        auto* item = add<Item>(tab);
        // The index is the count before this item is added, so the first gets 0. That holds
        // because items_ was emptied above.
        item->onTap = [this, index = int(items_.size())] { call(onSelect, index); };
        items_.push_back(item);
    }
}

void TabBar::select(int index) {
    for (size_t i = 0; i < items_.size(); ++i) items_[i]->setSelected(int(i) == index);
}

void TabBar::layoutSubviews() {
    line_->setFrame(0, 0, width(), 0.5);
    // Four tabs in a width of 360 get 90 each. The 1 keeps an empty bar from dividing by zero.
    const double each = width() / double(std::max<size_t>(1, items_.size()));
    for (size_t i = 0; i < items_.size(); ++i)
        items_[i]->setFrame(each * double(i), 0, each, height());
}

// The screen

TabScreen::TabScreen() = default;

// The screens may have other owners and live on. Their views must leave this tree before ~Screen
// destroys the root view, and parent_ must not point at what is gone.
TabScreen::~TabScreen() {
    for (const auto& tab : tabs_) {
        tab.screen->takeOut();
        tab.screen->parent_ = nullptr;
    }
}

void TabScreen::loadView() {
    auto* view = new View({{0, 0}, screenSize()});
    bar_ = view->add<TabBar>();
    bar_->onSelect = [this](int index) { select(index); };
    bar_->setTabs(tabs_);
    bar_->select(selected_);
    setView(view);
}

void TabScreen::setTabs(std::vector<Tab> tabs) {
    const auto old = std::exchange(tabs_, std::move(tabs));
    selected_ = 0;
    for (const auto& tab : tabs_) tab.screen->parent_ = this;
    for (const auto& tab : old) {
        // A screen that is also among the new tabs keeps its view, its parent and its phase.
        if (std::ranges::find(tabs_, tab.screen, &Tab::screen) != tabs_.end()) continue;
        tab.screen->vanish();
        tab.screen->takeOut();
        tab.screen->parent_ = nullptr;
    }
    // The copy holds the last references until the main loop runs it, so a dropped screen whose
    // callback led here isn't destroyed under its own feet.
    platform::later([old] {}); // the caller may be one of them
    if (!bar_) return;
    bar_->setTabs(tabs_);
    bar_->select(selected_);
    if (isShown()) showSelected(nullptr);
}

void TabScreen::select(int index) {
    if (index == selected_ || index < 0 || index >= int(tabs_.size())) return;
    const ScreenRef from = tabs_[size_t(selected_)].screen;
    selected_ = index;
    if (bar_) bar_->select(index);
    if (isShown()) showSelected(from);
    else from->vanish();
}

void TabScreen::showSelected(const ScreenRef& from) {
    const ScreenRef to = tabs_[size_t(selected_)].screen;
    // Callbacks in the steps below may select another tab or hide this screen. The inner change
    // then runs to its end first, and this one skips what no longer applies; didAppear() ignores a
    // screen that isn't appearing.
    const auto isStillWanted = [&] { return isShown() && selectedScreen() == to.get(); };
    if (from) from->disappear(false);
    if (isStillWanted()) to->appear(false);
    if (isStillWanted()) placeChildren();
    if (from) from->didDisappear(false);
    to->didAppear(false);
}

Screen* TabScreen::selectedScreen() const {
    // Without tabs there is no visible child, and the life cycle ends at this screen.
    return tabs_.empty() ? nullptr : tabs_[size_t(selected_)].screen.get();
}

void TabScreen::placeChildren() {
    Screen* front = selectedScreen();
    if (!front) return;
    for (const auto& [screen, title, image, selectedImage] : tabs_) {
        // Asking an unloaded screen for its view would load it, so tabs never opened are passed
        // over.
        if (screen->isLoaded()) screen->view()->setHidden(screen.get() != front);
    }
    const double width = view()->width();
    const double height = view()->height();
    view()->addSubview(front->view());
    view()->addSubview(bar_); // on top
    bar_->setFrame(0, height - tabBarHeight, width, tabBarHeight);
    bar_->setHidden(false);
    // A navigation stack lies below the bar too: some of its screens hide that.
    const bool isStack = dynamic_cast<NavigationStack*>(front);
    front->place({0, 0, width, isStack ? height : height - tabBarHeight});
}

} // namespace ui
