/*
 * Shows a bar with two buttons above one or two wheels and reports the choice to a delegate. The
 * wheels get their rows through callbacks that read dataArray_, and the second wheel's rows depend
 * on what the first has picked. That is why setDataArray reloads after each pick, before it looks
 * at the next wheel. Both buttons close the panel through cancelBtn, but only completeBtn calls
 * the delegate.
 */
#include "ui/LXPickerView.h"

#include "platform/view/base/Animation.h"
#include "platform/view/controls/Button.h"
#include "ui/Artwork.h"
#include "ui/text/LXFont.h"

namespace {

constexpr double barHeight = 49;
constexpr double wheelHeight = 216;
constexpr double panelHeight = barHeight + wheelHeight;

} // namespace

LXPickerView::LXPickerView(Type myType, platform::Weak<LXPickerViewDelegate> myDelegate)
    : View({0, 0, ui::screenWidth(), ui::screenHeight() - ui::navigationBarHeight}),
      myType_(myType),
      myDelegate_(std::move(myDelegate)) {
    // Reaches so far up that it still covers everything while the panel slides out.
    auto* dimLayer = add<ui::View>(bounds().adjusted(0, -panelHeight, 0, 0));
    dimLayer->setBackgroundColor(ui::rgb(100, 100, 100, 0.25));

    bar_ = add<ui::View>(QRectF(0, height() - panelHeight, width(), barHeight));
    bar_->setBackgroundColor(artwork::fieldGray);
    addButton("取消", 101, 10, [this] { cancelBtn(); });
    addButton("完成", 100, width() - 70, [this] { completeBtn(); });

    picker_ = add<ui::PickerView>(QRectF(0, bar_->bottom(), width(), wheelHeight));
    // These read the members whenever the picker asks, so new data needs a reload but no new
    // callbacks.
    picker_->wheels = [this] { return myType_ == Region ? 2 : 1; };
    picker_->rows = [this](int wheel) { return int(rows(wheel).size()); };
    picker_->title = [this](int wheel, int row) { return rows(wheel)[row].name; };
}

void LXPickerView::addButton(const QString& title, int tag, double x,
                             std::function<void()> action) {
    auto* button = bar_->add<ui::Button>(QRectF(x, 0, 60, 30), title, lx_systemFontOfSize(15),
                                         ui::rgb(34, 136, 221));
    button->setTag(tag);
    // The button is 30 high and was made at the top of the bar; a centre at 24.5 moves its top to
    // 9.5.
    button->setCenterY(barHeight / 2);
    button->onTap = std::move(action);
}

void LXPickerView::setDataArray(const QList<LXPickerRow>& rows, const QStringList& ids) {
    if (rows == dataArray_) return; // a wheel may be turning
    QStringList picked;
    // Notes the picked ids, not the row numbers, since the same row may stand elsewhere in the new
    // list. This has to come before dataArray_ is replaced, because rows() reads from it. The loop
    // ends at the first wheel with nothing picked.
    for (int wheel = 0; picker_->picked(wheel) >= 0; ++wheel)
        picked << this->rows(wheel)[picker_->picked(wheel)].id;
    // The ids passed in count only while nothing has been picked.
    const auto& shown = picked.isEmpty() ? ids : picked;

    dataArray_ = rows;
    reloadPickerView();
    for (int wheel = 0; wheel < shown.size(); ++wheel) {
        const auto& all = this->rows(wheel);
        const auto own = std::ranges::find(all, shown[wheel], &LXPickerRow::id);
        // Without this row the ids for later wheels have no meaning, as their rows depend on it.
        if (own == all.end()) return;
        picker_->pick(wheel, int(own - all.begin()));
        reloadPickerView(); // the cities of the province
    }
}

void LXPickerView::reloadPickerView() { picker_->reload(); }

// Returns a reference, so the case without a province needs an empty list that lives on after the
// call.
const QList<LXPickerRow>& LXPickerView::rows(int wheel) const {
    static const QList<LXPickerRow> none;
    if (wheel == 0) return dataArray_;
    const int province = picker_->picked(0);
    return province < 0 ? none : dataArray_[province].citysArray;
}

void LXPickerView::completeBtn() {
    reloadPickerView(); // a wheel that still turns stops at what she sees
    // The panel closes even when no row is picked or the delegate is gone; only the report is left
    // out.
    cancelBtn();
    const int row = picker_->picked(0);
    if (row < 0 || !myDelegate_) return;
    // A copy, so the pointers handed to the delegate stay valid if it sets other data during the
    // call. They end with this method, so a delegate that wants to keep a row must copy it.
    const auto first = dataArray_[row];
    if (myType_ == List) return myDelegate_->selectPickerWith(nullptr, nullptr, first.name);
    const int city = picker_->picked(1);
    myDelegate_->selectPickerWith(&first, city < 0 ? nullptr : &first.citysArray[city], {});
}

/// Slides out and is gone.
void LXPickerView::cancelBtn() {
    // A second tap during the slide would otherwise answer again.
    setTouchable(false);
    ui::animate(
        this, 0.2, [this] { setY(y() + panelHeight); }, [this] { removeFromSuperview(); });
}
