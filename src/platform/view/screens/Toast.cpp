/*
 * Shows one short message at a time in the dialogs layer, fading it in and out. The current toast
 * and the timer that ends it are shared state: toast() sends the old message away before it stores
 * the new one, and hide() clears the pointer as the fade begins.
 */
#include "platform/core/Clock.h"
#include "platform/core/Device.h"
#include "platform/view/base/Animation.h"
#include "platform/view/base/Window.h"
#include "platform/view/screens/Dialogs.h"
#include "platform/view/text/InputPanel.h"
#include "platform/view/text/Label.h"

namespace ui {
namespace {

using namespace std::chrono_literals;

constexpr double fadeSeconds = 0.25;
constexpr double widest = 280;
constexpr double margin = 16;

class Toast : public View {
public:
    explicit Toast(const QString& text) : label_(add<Label>()) {
        setTouchable(false);
        setBackgroundColor(rgb(40, 40, 44, 0.9));
        setCornerRadius(10);
        label_->setFont(systemFont(14));
        label_->setTextColor(Qt::white);
        label_->setAlignment(Alignment::Center);
        label_->setLines(0);
        label_->setText(text);
        // The text wraps at 280 - 2 * 16 = 248. One that measures 100 by 17 makes a toast of 132
        // by 39.
        const QSizeF size = label_->sizeThatFits({widest - 2 * margin, 0});
        label_->setFrame({QPointF(margin, 11), size});
        setSize({size.width() + 2 * margin, size.height() + 22});
    }

    QString text() const { return label_->text(); }

private:
    Label* label_;
};

struct Shown {
    Toast* toast = nullptr;
    platform::Timer end;
};

/// Long enough to read it. Nobody waits for the end of an endless one.
platform::Clock::duration timeFor(const QString& text) {
    // 10 characters would give 1.5 s and are raised to 2 s, 40 give 6 s, and 100 are cut from 15 s
    // to 10 s.
    return std::clamp<platform::Clock::duration>(text.size() * 150ms, 2s, 10s);
}

Shown& shown() {
    static auto* shown = new Shown;
    return *shown;
}

void hide() {
    // Cleared before the fade, so a second call finds nothing to do and shownToast() no longer
    // reports a message that is going. The view removes itself when the fade is over.
    Toast* toast = std::exchange(shown().toast, nullptr);
    if (!toast) return;
    animate(
        toast, fadeSeconds, [toast] { toast->setAlpha(0); },
        [toast] { toast->removeFromSuperview(); });
}

} // namespace

void toast(const QString& text) {
    if (text.isEmpty()) return;
    hide();
    View* layer = Window::shared().layer(Window::Layer::Dialogs);
    auto* toast = layer->add<Toast>(text);
    const auto& panel = InputPanel::shared();
    const double keyboard = panel.input() ? panel.frame().height() : 0;
    // In a layer 640 high the centre lies at 460.8, or at 288 above a keyboard of 240.
    toast->setCenter({layer->bounds().width() / 2, (layer->bounds().height() - keyboard) * 0.72});
    withoutAnimation([toast] { toast->setAlpha(0); });
    animate(fadeSeconds, [toast] { toast->setAlpha(1); });
    shown().toast = toast;
    // The timer may still run for the previous toast and would hide this one too early, above all
    // when beSeen isn't called below.
    shown().end.stop();
    // Nobody reads it in a minimised window. It waits there for the student to be back.
    const auto beSeen = [time = timeFor(text)] { shown().end.once(time, hide); };
    platform::Lifecycle::shared().didBecomeActive.connect(toast, beSeen);
    if (!Window::shared().isMinimised()) beSeen();
}

QString shownToast() { return shown().toast ? shown().toast->text() : QString(); }

} // namespace ui
