#include "platform/view/text/InputPanel.h"

#include <QGuiApplication>
#include <QInputMethod>

#include "platform/view/base/Animation.h"
#include "platform/view/base/Animator.h"
#include "platform/view/base/Window.h"
#include "platform/view/pictures/ImageView.h"
#include "platform/view/text/TextInput.h"

namespace ui {
namespace {
constexpr double keyboardHeight = 216;
constexpr double seconds = 0.25;

double seenTop(const View* view) { return view->QQuickItem::y(); } // also on its way
} // namespace

InputPanel& InputPanel::shared() {
    static auto* panel = new InputPanel; // outlives every field
    return *panel;
}

void InputPanel::setHardwareKeyboard(bool present) { hardware_ = present; }

void InputPanel::dismiss() {
    if (input_) input_->unfocus();
}

/// For the moment before the focus leaves a field. Qt then asks the input method to commit, but
/// some do nothing, and others bring back what was given up.
void InputPanel::settle() {
    if (!input_) return;
    QGuiApplication::inputMethod()->reset(); // some hand over what they compose
    input_->takeComposed();
}

bool InputPanel::isComposing() const {
    const auto* editor = QGuiApplication::focusObject();
    return input_ && editor && editor->property("inputMethodComposing").toBool();
}

void InputPanel::show(TextInput* input) {
    const bool appears = !input_;
    input_ = input;
    auto* own = input->inputView();
    host(own);
    const double height = own ? own->height() : hardware_ ? 0 : keyboardHeight;
    const QSizeF screen = Window::shared().size();
    const QRectF frame(0, screen.height() - height, screen.width(), height);
    if (!appears && frame == frame_) return;
    frame_ = frame;
    willChangeFrame(frame, seconds);
}

void InputPanel::hide(TextInput* input) {
    if (input != input_) return;
    input_ = nullptr;
    host(nullptr);
    frame_.moveTop(frame_.bottom());
    willHide(seconds);
}

void InputPanel::host(View* view) {
    if (view == hosted_.get()) return;
    Animator::shared().step(); // frames may have come seldom, and it is seen where it is by now
    const QSizeF screen = Window::shared().size();
    const double from = leaving_ ? seenTop(leaving_.get()) : screen.height();
    if (leaving_) leaving_->removeFromSuperview();
    if (hosted_) seeOff(hosted_.get());
    hosted_ = view;
    if (!view) return;
    view->setFrame(0, from, screen.width(), view->height());
    Window::shared().rootView()->addSubview(view);
    animate(seconds, [view, screen] { view->setBottom(screen.height()); });
}

/// The view is its owner's again at once. A picture of it goes down, together with the bars that
/// follow the panel.
void InputPanel::seeOff(View* view) {
    View* root = Window::shared().rootView();
    auto* picture = root->add<ImageView>(QRectF({0, seenTop(view)}, view->size()),
                                         Image(view->snapshot(), view->size()));
    view->detach();
    leaving_ = picture;
    animate(
        picture, seconds, [=] { picture->setTop(root->height()); },
        [picture] { picture->removeFromSuperview(); });
}

} // namespace ui
