#include <algorithm>

#include "platform/view/base/Animation.h"
#include "platform/view/base/Window.h"
#include "platform/view/controls/Controls.h"
#include "platform/view/screens/Dialogs.h"
#include "platform/view/scroll/ScrollView.h"
#include "platform/view/text/Label.h"

namespace ui {
namespace {

constexpr double fadeSeconds = 0.2;
constexpr double side = 88;
constexpr double wheelSize = 34;

class Busy : public View {
public:
    explicit Busy(const QString& text)
        : card_(add<View>()),
          wheel_(card_->add<ActivityIndicator>(wheelSize, Qt::white)),
          label_(card_->add<Label>(QRectF(), text, systemFont(14), Qt::white, Alignment::Center)) {
        card_->setBackgroundColor(rgb(40, 40, 44, 0.86));
        card_->setCornerRadius(12);
        wheel_->start();
        setStretch(FlexibleWidth | FlexibleHeight);
    }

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
        card_->setSize({std::clamp(text.width() + 32, side, std::max(side, bounds().width() - 40)),
                        side + (hasText ? 12 : 0)});
        card_->setCenter(bounds().center());
        const QPointF middle = card_->bounds().center();
        wheel_->setCenter({middle.x(), hasText ? side / 2 - 6 : middle.y()});
        label_->setFrame(12, side - 18, card_->width() - 24, text.height());
    }

    bool isLeaving = false;

private:
    View* card_;
    ActivityIndicator* wheel_;
    Label* label_;
};

Busy* topMost(const View* over) {
    const auto& views = over->subviews();
    for (auto view = views.rbegin(); view != views.rend(); ++view) {
        auto* busy = dynamic_cast<Busy*>(*view);
        if (busy && !busy->isLeaving) return busy;
    }
    return nullptr;
}

} // namespace

void showBusy(View* over, const QString& text) {
    Window::shared().endPress();
    auto* busy = over->add<Busy>(text);
    const auto* scroll = dynamic_cast<ScrollView*>(over);
    busy->setFrame({scroll ? scroll->offset() : QPointF(), over->bounds().size()});
    withoutAnimation([busy] { busy->setAlpha(0); });
    animate(fadeSeconds, [busy] { busy->setAlpha(1); });
}

void hideBusy(View* over) {
    Busy* busy = topMost(over);
    if (!busy) return;
    busy->isLeaving = true;
    busy->setTouchable(false);
    animate(
        busy, fadeSeconds, [busy] { busy->setAlpha(0); }, [busy] { busy->removeFromSuperview(); });
}

bool isBusy(const View* over) { return topMost(over) != nullptr; }

} // namespace ui
