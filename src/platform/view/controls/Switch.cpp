/*
 * Builds a switch from a rounded track and a knob on it, whose colour and place both follow from
 * one flag.
 */
#include "platform/view/controls/Switch.h"

#include "platform/core/Callback.h"
#include "platform/view/base/Animation.h"

namespace ui {
namespace {

constexpr QSizeF track(50, 30);
constexpr double rim = 2; // of the track, around the knob
constexpr double knobSide = track.height() - 2 * rim;

} // namespace

Switch::Switch(bool on)
    : Control({{0, 0}, track}), knob_(add<View>(QRectF(rim, rim, knobSide, knobSide))) {
    setCornerRadius(track.height() / 2);
    knob_->setCornerRadius(knobSide / 2);
    knob_->setBackgroundColor(Qt::white);
    knob_->setTouchable(false);
    setOn(on);
}

void Switch::setOn(bool on, bool animated) {
    on_ = on;
    animate(animated ? 0.2 : 0, [this] {
        setBackgroundColor(on_ ? rgb(52, 149, 232) : rgb(220, 220, 224));
        // The knob's left edge is at 50 - 2 - 26 = 22 when on, and at 2 when off.
        knob_->setX(on_ ? track.width() - rim - knobSide : rim);
    });
}

void Switch::stateChanged() { setAlpha(isEnabled() ? 1 : 0.5); }

void Switch::tapped() {
    // The flag changes at once, ahead of the animation, so onChange already finds the new value in
    // isOn().
    setOn(!on_, true);
    call(onChange, on_);
}

} // namespace ui
