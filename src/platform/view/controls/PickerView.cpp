/*
 * Shows wheels of rows side by side and tells which row each has in the middle. A wheel turns its
 * scroll offset into a row; when that row changes, the wheels to its right are reloaded at once,
 * as their rows may depend on it, while onPick waits until the wheel rests. The owner supplies
 * counts and titles through callbacks and starts with reload. picked_ follows the movement, and
 * told_ holds the row last reported or set by code.
 */
#include "platform/view/controls/PickerView.h"

#include <QPainter>
#include <QScopedValueRollback>
#include <cmath>
#include <map>

#include "platform/core/Callback.h"
#include "platform/view/scroll/ScrollView.h"
#include "platform/view/text/Label.h"

namespace ui {
namespace {
constexpr double rowHeight = 36;
constexpr double widest = 320; // of all wheels together
} // namespace

/// Its rows fade away from the middle, where the picked one comes to rest.
class PickerView::Wheel : public ScrollView {
public:
    Wheel(PickerView& picker, int index) : picker_(picker), index_(index) {
        setShowsIndicators(false);
        setAlwaysBounces(Qt::Vertical);
        setStep(rowHeight);
        onRest = onScrollAnimationEnd = [this] {
            // Scrolling ended by pick or reload is not the student's choice.
            if (!picking_) rested();
        };
    }

    int picked() const { return rows_ ? picked_ : -1; }

    void reload(int rows) {
        rows_ = std::max(rows, 0);
        // Labels go first, so that showRows asks for their titles anew.
        for (auto& [row, label] : labels_) label->removeFromSuperview();
        labels_.clear();
        // Keeps the row where it can: row 30 of 31 becomes 27 when 28 are left. As pick also sets
        // told_, this change is not reported.
        pick(picked_, false);
        setContentSize({width(), rows_ * rowHeight});
        showRows();
    }

    void pick(int row, bool animated) {
        const QScopedValueRollback byCode(picking_, true); // ends what still moves, untold
        told_ = picked_ = std::clamp(row, 0, std::max(rows_ - 1, 0));
        setOffset({0, offsetOf(picked_)}, animated);
        // During an animation picking_ is already false again, and this keeps the rows passing by
        // from counting as picked.
        glides_ = animated;
    }

    void layoutSubviews() override {
        ScrollView::layoutSubviews();
        // Space above and below lets the first and last row rest in the middle: 72 points each for
        // a height of 180.
        const double room = (height() - rowHeight) / 2;
        // Only a new height picks again; any other layout would stop a turning wheel.
        if (insets().top() != room) {
            setInsets({0, room, 0, room});
            pick(picked_, false);
        }
        showRows();
    }

    void touchBegan(const Touch& touch) override {
        // Read before the base class handles the touch, which may end the movement.
        stops_ = isMoving();
        ScrollView::touchBegan(touch);
    }

    void touchEnded(const Touch& touch) override {
        ScrollView::touchEnded(touch);
        // At height 180 and offset 108, row 5 is in the middle; a touch at 130 gives 238 / 36 and
        // so row 6.
        const int row = int(std::floor((offset().y() + touch.position.y()) / rowHeight));
        if (stops_ || row < 0 || row >= rows_) return;
        setOffset({0, offsetOf(row)}, true);
        // Set before turnTo, which reloads the dependent wheels now, while onPick comes at the end
        // of the glide.
        glides_ = true;
        turnTo(row);
    }

protected:
    void didScroll() override {
        showRows();
        ScrollView::didScroll();
        // Follows the finger row by row, so dependent wheels change while this one still turns.
        if (!picking_ && !glides_) turnTo(middle());
    }

private:
    double offsetOf(int row) const { return row * rowHeight - (height() - rowHeight) / 2; }

    int middle() const {
        // The nearest row: at height 180, offset 120 gives (120 + 72) / 36 = 5.33 and so 5.
        // Bouncing past an end is cut to the last row there.
        const auto row = int(std::lround((offset().y() - offsetOf(0)) / rowHeight));
        return std::clamp(row, 0, std::max(rows_ - 1, 0));
    }

    void turnTo(int row) {
        // Stored before the reloads, so a callback asking for picked gets the new row.
        if (std::exchange(picked_, row) == row) return;
        for (auto* wheel : picker_.wheels_) {
            if (wheel->index_ > index_) picker_.reload(wheel->index_);
        }
    }

    void rested() {
        glides_ = false;
        turnTo(middle());
        // A wheel that comes back to the row last told stays silent, even if others were reloaded
        // on the way.
        if (std::exchange(told_, picked_) != picked_) call(picker_.onPick, index_, picked_);
    }

    void showRows() {
        const double top = offset().y();
        // Only rows in sight have labels: at height 180 and offset 108 these are 3 to 7.
        const int first = std::max(int(std::floor(top / rowHeight)), 0);
        const int last = std::min(int(std::ceil((top + height()) / rowHeight)), rows_) - 1;
        std::erase_if(labels_, [&](const auto& entry) {
            if (entry.first >= first && entry.first <= last) return false;
            entry.second->removeFromSuperview();
            return true;
        });
        for (int row = first; row <= last; ++row) {
            // A reference into the map, so the new label is stored by the assignment below.
            auto*& label = labels_[row];
            if (!label) {
                label = add<Label>(QRectF(), picker_.title ? picker_.title(index_, row) : QString(),
                                   systemFont(18), rgb(51, 51, 51), Alignment::Center);
                label->setShrinksToWidth(0.7);
            }
            const QRectF place(8, row * rowHeight, width() - 16, rowHeight);
            const double away = std::abs(place.center().y() - top - height() / 2) / rowHeight;
            label->setFrame(place);
            // One row from the middle gives 0.5, two give 0.3, and it ends at 0.1.
            label->setAlpha(away < 0.5 ? 1 : std::max(0.7 - 0.2 * away, 0.1));
        }
    }

    PickerView& picker_;
    int index_;
    int rows_ = 0;
    int picked_ = 0; // in the middle, or on its way there after a tap on it
    int told_ = 0;
    bool picking_ = false;
    bool glides_ = false; // to the picked row
    bool stops_ = false;  // the finger only stops the wheel
    std::map<int, Label*> labels_;
};

PickerView::PickerView(const QRectF& frame) : View(frame) { setBackgroundColor(Qt::white); }

void PickerView::reload() {
    // Without the callback there is one wheel.
    const size_t count = size_t(wheels ? std::max(wheels(), 0) : 1);
    while (wheels_.size() > count) {
        wheels_.back()->reload(0); // it may still be turning, and must ask for no more titles
        wheels_.back()->removeFromSuperview();
        wheels_.pop_back();
    }
    while (wheels_.size() < count) wheels_.push_back(add<Wheel>(*this, int(wheels_.size())));
    setNeedsLayout();
    // From left to right, so that a wheel's rows can be counted by what those before it have
    // picked.
    for (int wheel = 0; wheel < int(count); ++wheel) reload(wheel);
    setNeedsDisplay();
}

void PickerView::reload(int wheel) {
    if (wheel >= 0 && wheel < int(wheels_.size()))
        wheels_[size_t(wheel)]->reload(rows ? rows(wheel) : 0);
}

void PickerView::pick(int wheel, int row, bool animated) {
    // Neither calls onPick nor reloads the wheels to the right; a caller whose rows depend on this
    // one must do that.
    if (wheel >= 0 && wheel < int(wheels_.size())) wheels_[size_t(wheel)]->pick(row, animated);
}

int PickerView::picked(int wheel) const {
    return wheel >= 0 && wheel < int(wheels_.size()) ? wheels_[size_t(wheel)]->picked() : -1;
}

void PickerView::layoutSubviews() {
    if (wheels_.empty()) return;
    // At a width of 375, three wheels get 106.7 points each and start at 27.5.
    const double each = std::min(width(), widest) / double(wheels_.size());
    double x = (width() - each * double(wheels_.size())) / 2;
    for (auto* wheel : wheels_) {
        wheel->setFrame(x, 0, each, height());
        x += each;
    }
}

/// The lines between which the picked row rests.
void PickerView::draw(QPainter& painter) {
    // No lines without a wheel or with an empty first one.
    if (picked(0) < 0) return;
    const double top = (height() - rowHeight) / 2;
    painter.fillRect(QRectF(0, top, width(), 0.5), rgb(200, 199, 204));
    painter.fillRect(QRectF(0, top + rowHeight, width(), 0.5), rgb(200, 199, 204));
}

} // namespace ui
