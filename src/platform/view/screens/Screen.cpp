#include "platform/view/screens/Screen.h"

#include <map>

#include "platform/view/base/Window.h"
#include "platform/view/screens/Covering.h"
#include "platform/view/screens/NavigationBar.h"
#include "platform/view/screens/Presentation.h"
#include "platform/view/text/InputPanel.h"
#include "platform/view/text/TextInput.h"

namespace ui {

/// By their root views.
static std::map<const View*, const Screen*>& loadedScreens() {
    static auto* screens = new std::map<const View*, const Screen*>;
    return *screens;
}

const Screen* screenOf(const platform::Living* owner) {
    if (const auto* screen = dynamic_cast<const Screen*>(owner)) return screen;
    const auto* view = dynamic_cast<const View*>(owner);
    if (!view) return nullptr;
    for (; view; view = view->superview()) {
        const auto found = loadedScreens().find(view);
        if (found != loadedScreens().end()) return found->second;
    }
    return Window::shared().topScreen(); // the view lies over the top screen itself
}

platform::Signal<>& coveringChanged() {
    static auto* changed = new platform::Signal<>; // screens may go at the very end
    return *changed;
}

Screen::Screen() = default;

/// The views go at once: one that still rolled or loaded would call back into what is gone.
Screen::~Screen() {
    endLife();
    endFullScreen();
    loadedScreens().erase(view_);
    if (view_) view_->destroy();
}

/// A screen ends when its last owner lets go of it. While it is being made it has had none yet.
bool Screen::isEnding() const {
    const auto self = weak_from_this();
    const decltype(self) never;
    return self.expired() && (self.owner_before(never) || never.owner_before(self));
}

View* Screen::view() {
    if (view_) return view_;
    loadView();
    if (!view_) setView(new View);
    viewDidLoad();
    return view_;
}

void Screen::loadView() { setView(new View({{0, 0}, screenSize()})); }

void Screen::setView(View* view) {
    takeOut();
    loadedScreens().erase(view_);
    loadedScreens()[view] = this;
    Owned<>(std::exchange(view_, view)).reset();
}

void Screen::takeOut() {
    if (!view_) return;
    view_->detach();
    view_->setHidden(false); // what it presented, or another tab, may have covered it
}

// Life cycle. A callback may well show another screen, so each step looks where it is.

void Screen::appear(bool animated) {
    if (isShown()) return;
    const auto self = shared_from_this();
    if (!view_) {
        phase_ = Phase::Loading;
        view();
        if (phase_ != Phase::Loading) return;
    }
    phase_ = Phase::Appearing;
    viewWillAppear(animated);
    if (phase_ != Phase::Appearing) return;
    if (Screen* child = visibleChild()) child->appear(animated);
}

void Screen::place(const QRectF& frame) {
    if (fullScreen_ && fullScreen_->view.get() == view_) {
        fullScreen_->frame = frame;
        return;
    }
    view()->setFrame(frame);
    if (frame.size() != placed_) {
        placed_ = frame.size();
        viewDidLayout();
    }
    placeChildren();
}

void Screen::didAppear(bool animated) {
    if (phase_ != Phase::Appearing) return;
    const auto self = shared_from_this();
    phase_ = Phase::Shown;
    coveringChanged()();
    viewDidAppear(animated);
    if (phase_ != Phase::Shown) return;
    if (Screen* child = visibleChild()) child->didAppear(animated);
}

void Screen::disappear(bool animated) {
    if (phase_ == Phase::Loading) phase_ = Phase::Hidden;
    if (!isShown()) return;
    const auto self = shared_from_this();
    phase_ = Phase::Disappearing;
    coveringChanged()();
    endFullScreen();
    settle();
    auto& keyboard = InputPanel::shared();
    const View* typedIn = keyboard.input();
    if (typedIn && (typedIn->isInside(view_) || typedIn->isInside(bar_.get()))) keyboard.dismiss();
    if (phase_ != Phase::Disappearing) return;
    viewWillDisappear(animated);
    if (phase_ != Phase::Disappearing) return;
    if (Screen* child = visibleChild()) child->disappear(animated);
}

void Screen::didDisappear(bool animated) {
    if (phase_ != Phase::Disappearing) return;
    const auto self = shared_from_this();
    phase_ = Phase::Hidden;
    viewDidDisappear(animated);
    if (phase_ != Phase::Hidden) return;
    Screen* child = visibleChild();
    if (!child) return;
    child->disappear(animated); // in case a callback has cut that short
    child->didDisappear(animated);
}

void Screen::vanish() {
    disappear(false);
    settle(); // what is covered may still move
    didDisappear(false);
}

Screen* Screen::outermost() const {
    auto* screen = const_cast<Screen*>(this);
    while (screen->parent_) screen = screen->parent_;
    return screen;
}

// In the bar

BarContent& Screen::bar() {
    if (!bar_) bar_ = std::make_unique<BarContent>();
    return *bar_;
}

void Screen::setTitle(const QString& title) {
    title_ = title;
    bar().setTitle(title);
}

void Screen::setTitleView(View* view) { bar().setTitleView(view); }

void Screen::setLeftItems(std::vector<View*> items) { bar().setLeftItems(std::move(items)); }

void Screen::setRightItems(std::vector<View*> items) { bar().setRightItems(std::move(items)); }

void Screen::addToBar(View* view) { bar().addSubview(view); }

void Screen::setHidesBack(bool hides) { bar().setHidesBack(hides); }

} // namespace ui
