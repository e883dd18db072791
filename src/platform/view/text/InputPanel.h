#pragma once

#include <QRectF>

#include "platform/core/Signal.h"
#include "platform/core/Weak.h"

namespace ui {

class TextInput;
class View;

/// The keyboard's place on the screen. With a hardware keyboard its height is 0, and the entry bars
/// that follow it still come up.
class InputPanel {
public:
    static InputPanel& shared();

    platform::Signal<QRectF, double> willChangeFrame; // end frame in the window, seconds
    platform::Signal<double> willHide;                // seconds

    QRectF frame() const { return frame_; } // below the window while nobody types
    void setHardwareKeyboard(bool present); // false: a panel of 216 points is assumed. For tests
    void dismiss();                         // whoever types stops
    void settle();                          // what an input method composes is taken over
    bool isComposing() const;               // an input method shows what is no text yet
    TextInput* input() const { return input_; }

private:
    friend class TextInput;
    void show(TextInput* input); // also when its input view has changed
    void hide(TextInput* input);
    void host(View* view);
    void seeOff(View* view);

    QRectF frame_;
    bool hardware_ = true;
    TextInput* input_ = nullptr;
    platform::Weak<View> hosted_;
    platform::Weak<View> leaving_; // the picture of the one before
};

} // namespace ui
