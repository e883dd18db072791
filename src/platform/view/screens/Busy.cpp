/*
 * Covers a view with a wheel and an optional text while something is waited for. Each showBusy
 * adds a wait and each hideBusy ends one, so calls must come in pairs; the cover goes when none is
 * left. A view has one Busy among its direct subviews, found by type, and a new wait takes over
 * even one that is about to leave. The single timer leaving_ runs both steps of the departure, so
 * stopping it calls off either.
 */
#include <algorithm>

#include "platform/view/base/Animation.h"
#include "platform/view/base/Window.h"
#include "platform/view/controls/Controls.h"
#include "platform/view/screens/Dialogs.h"
#include "platform/view/scroll/ScrollView.h"
#include "platform/view/text/Label.h"

namespace ui {
namespace {

using namespace std::chrono_literals;

constexpr auto fadeTime = 200ms;
constexpr double side = 88;
constexpr double wheelSize = 34;

/// Stays when the next wait begins a moment after the last one, as with requests that follow each
/// other.
class Busy : public View {
public:
    Busy()
        : card_(add<View>()),
          wheel_(card_->add<ActivityIndicator>(wheelSize, Qt::white)),
          label_(card_->add<Label>(QRectF(), QString(), systemFont(14), Qt::white,
                                   Alignment::Center)) {
        card_->setBackgroundColor(rgb(40, 40, 44, 0.86));
        card_->setCornerRadius(12);
        wheel_->start();
        setStretch(FlexibleWidth | FlexibleHeight);
        // Starts unseen, so that the first begin() fades it in.
        setAlpha(0);
    }

    void begin(const QString& text) {
        texts_ << text;
        label_->setText(text);
        setNeedsLayout();
        setTouchable(true);
        leaving_.stop();
        // Within the short pause of end() it is still fully visible, and nothing flickers.
        if (alpha() < 1) fade(1);
    }
    void end() {
        // Takes off the newest text, whichever wait is over. The list must not be empty, which
        // hideBusy sees to.
        texts_.removeLast();
        setNeedsLayout();
        if (isWaiting()) return label_->setText(texts_.last());
        // Touches are let through at once, before the cover has faded.
        setTouchable(false);
        // Waits 50 ms for another begin(), then fades for 200 ms, and is removed after 250 ms in
        // all.
        leaving_.once(50ms, [this] {
            fade(0);
            leaving_.once(fadeTime, [this] { removeFromSuperview(); });
        });
    }
    bool isWaiting() const { return !texts_.isEmpty(); }

    // What lies below isn't to be touched.
    void touchBegan(const Touch&) override {}
    void touchMoved(const Touch&) override {}
    void touchEnded(const Touch&) override {}
    void touchCancelled() override {}
    bool wheelTurned(const Wheel&) override { return true; }
    bool takesTaps() const override { return true; }
    bool takesDrags() const override { return dynamic_cast<ScrollView*>(superview()); }

    void layoutSubviews() override {
        const bool hasText = !label_->text().isEmpty();
        const QSizeF text = hasText ? label_->sizeThatFits({}) : QSizeF(0, 0);
        // In a view 320 wide, a text of 200 gives a card of 232, and one of 300 is cut to 280. The
        // inner max keeps the upper limit from falling below the lower, which std::clamp forbids.
        card_->setSize({std::clamp(text.width() + 32, side, std::max(side, bounds().width() - 40)),
                        side + (hasText ? 12 : 0)});
        card_->setCenter(bounds().center());
        const QPointF middle = card_->bounds().center();
        // With text the card is 100 high, and the wheel moves up to 38 to leave room for the label
        // at 70.
        wheel_->setCenter({middle.x(), hasText ? side / 2 - 6 : middle.y()});
        label_->setFrame(12, side - 18, card_->width() - 24, text.height());
    }

private:
    void fade(double alpha) {
        animate(std::chrono::duration<double>(fadeTime).count(), [=, this] { setAlpha(alpha); });
    }

    // Must stay declared before the wheel and the label, which are created inside it.
    View* card_;
    ActivityIndicator* wheel_;
    Label* label_;
    QStringList texts_; // of the waits
    platform::Timer leaving_;
};

Busy* busyOver(const View* view) {
    for (View* subview : view->subviews()) {
        if (auto* busy = dynamic_cast<Busy*>(subview)) return busy;
    }
    return nullptr;
}

} // namespace

void showBusy(View* over, const QString& text) {
    Window::shared().endPress();
    Busy* busy = busyOver(over);
    if (!busy) busy = new Busy;
    over->addSubview(busy); // on top
    const auto* scroll = dynamic_cast<ScrollView*>(over);
    // Subviews of a scroll view move with its content, so the cover starts at the offset: scrolled
    // down by 300, it lies at 300.
    busy->setFrame({scroll ? scroll->offset() : QPointF(), over->bounds().size()});
    busy->begin(text);
}

void hideBusy(View* over) {
    if (isBusy(over)) busyOver(over)->end();
}

bool isBusy(const View* over) {
    const Busy* busy = busyOver(over);
    // False while the cover fades out, though it is still a subview.
    return busy && busy->isWaiting();
}

} // namespace ui
