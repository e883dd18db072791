#include "ui/LXHeadSelectView.h"

#include "platform/view/Animation.h"
#include "ui/LXFont.h"

static const QColor selectedBlue = ui::rgb(80, 157, 236);

LXHeadSelectView::LXHeadSelectView(const QRectF& frame)
    : View(frame), bottomLine_(add<ui::View>()), selectionBar_(add<ui::View>()) {
    bottomLine_->setBackgroundColor(ui::rgb(238, 238, 238));
    selectionBar_->setBackgroundColor(selectedBlue);
}

void LXHeadSelectView::setItems(const QStringList& items) {
    for (auto* button : std::exchange(buttons_, {})) button->removeFromSuperview();
    for (const auto& item : items) {
        auto* button = new ui::Button({}, item, lx_systemFontOfSize(15), ui::rgb(136, 136, 136));
        button->setTitleColor(selectedBlue, ui::Button::Selected);
        button->onTap = [this, index = int(buttons_.size())] { buttonClick(index); };
        insertSubview(button, int(buttons_.size())); // below the lines
        buttons_.push_back(button);
    }
    markSelected();
}

void LXHeadSelectView::setSelectIndex(int index) {
    if (index == selectIndex_) return;
    selectIndex_ = index;
    markSelected();
    const bool isLaidOut = selectionBar_->width() > 0;
    if (isLaidOut) ui::animate(0.25, [this] { placeBar(); });
}

void LXHeadSelectView::buttonClick(int index) {
    setSelectIndex(index);
    if (const auto block = selectBlock) block(index);
}

void LXHeadSelectView::hiddenBottomLine() { selectionBar_->setHidden(true); }

void LXHeadSelectView::markSelected() {
    for (size_t i = 0; i < buttons_.size(); ++i) buttons_[i]->setSelected(int(i) == selectIndex_);
}

void LXHeadSelectView::layoutSubviews() {
    const double each = bounds().width() / double(buttons_.size());
    for (size_t i = 0; i < buttons_.size(); ++i)
        buttons_[i]->setFrame(double(i) * each, 0, each, bounds().height());
    bottomLine_->setFrame(0, bounds().height() - 0.5, bounds().width(), 0.5);
    placeBar();
}

void LXHeadSelectView::placeBar() {
    if (selectIndex_ < 0 || selectIndex_ >= int(buttons_.size()))
        return selectionBar_->setFrame({});
    const auto title = buttons_[size_t(selectIndex_)]->frame();
    selectionBar_->setFrame(title.x(), bounds().height() - 2, title.width(), 2);
}
