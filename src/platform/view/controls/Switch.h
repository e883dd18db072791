#pragma once

#include <functional>

#include "platform/view/controls/Button.h"

namespace ui {

/// On or off, changed by a tap. It has a size of its own.
class Switch : public Control {
public:
    explicit Switch(bool on = false);

    void setOn(bool on, bool animated = false); // reports nothing
    bool isOn() const { return on_; }
    std::function<void(bool on)> onChange;

protected:
    void stateChanged() override;
    void tapped() override;

private:
    View* knob_;
    bool on_ = false;
};

} // namespace ui
