/*
 * Lays equally wide buttons side by side, with a thin line and a selection bar on top of them.
 * Each button's tag is its place in the list, and selection, layout and the callback all work from
 * it. A tap runs buttonClick, which moves the selection through setSelectIndex and then calls
 * selectBlock; code that calls setSelectIndex directly takes the same path without the callback.
 */
#include "ui/LXHeadSelectView.h"

#include "platform/core/Callback.h"
#include "platform/view/base/Animation.h"
#include "ui/Artwork.h"
#include "ui/text/LXFont.h"

LXHeadSelectView::LXHeadSelectView(const QRectF& frame)
    : View(frame), bottomLine_(add<ui::View>()), selectionBar_(add<ui::View>()) {
    bottomLine_->setBackgroundColor(artwork::pageGray);
    selectionBar_->setBackgroundColor(artwork::barBlue);
}

void LXHeadSelectView::setItems(const QStringList& items) {
    // Empties the member before the old buttons are removed, so buttons_ holds none of them while
    // they go.
    for (auto* button : std::exchange(buttons_, {})) button->removeFromSuperview();
    for (const auto& item : items) {
        auto* button = new ui::Button({}, item, lx_systemFontOfSize(15), artwork::noteGray);
        button->setTitleColor(artwork::barBlue, ui::Button::Selected);
        button->setTag(int(buttons_.size()));
        button->onTap = [this, button] { buttonClick(button->tag()); };
        // The tag also serves as the subview position, which keeps the titles in order beneath the
        // two views added by the constructor.
        insertSubview(button, button->tag()); // below the lines
        buttons_.push_back(button);
    }
    // selectIndex_ outlives a change of items, so the new buttons must be marked from it.
    markSelected();
}

void LXHeadSelectView::setSelectIndex(int index) {
    if (index == selectIndex_) return;
    selectIndex_ = index;
    markSelected();
    // The bar has no width until a layout has placed it under a title; then there is nothing to
    // slide from, and the next layout puts it there.
    const bool barIsPlaced = selectionBar_->width() > 0;
    if (!barIsPlaced) return setNeedsLayout();
    ui::animate(0.25, [this] { placeBar(); });
}

void LXHeadSelectView::buttonClick(int index) {
    setSelectIndex(index);
    call(selectBlock, index);
}

void LXHeadSelectView::hiddenBottomLine() { selectionBar_->setHidden(true); }

void LXHeadSelectView::markSelected() {
    for (auto* button : buttons_) button->setSelected(button->tag() == selectIndex_);
}

void LXHeadSelectView::layoutSubviews() {
    const double each = titleWidth();
    for (auto* button : buttons_)
        button->setFrame(button->tag() * each, 0, each, bounds().height());
    bottomLine_->setFrame(0, bounds().height() - 0.5, bounds().width(), 0.5);
    placeBar();
}

void LXHeadSelectView::placeBar() {
    // With three titles in 300 points, index 1 puts the bar at 100 with width 100. An index
    // without a title gives width 0, which setSelectIndex takes as not placed.
    const bool hasTitle = 0 <= selectIndex_ && selectIndex_ < std::ssize(buttons_);
    const double width = hasTitle ? titleWidth() : 0;
    selectionBar_->setFrame(selectIndex_ * width, bounds().height() - 2, width, 2);
}

double LXHeadSelectView::titleWidth() const {
    return buttons_.empty() ? 0 : bounds().width() / double(buttons_.size());
}
