#include "platform/view/Presentation.h"

#include <algorithm>

#include "platform/core/Clock.h"

namespace ui {
namespace {

constexpr double presentSeconds = 0.4;
constexpr double turnSeconds = 0.3;

void runLater(const std::function<void()>& function) {
    if (function) platform::later(function);
}

} // namespace

bool Screen::present(ScreenRef screen, bool animated, std::function<void()> done) {
    Screen* host = outermost();
    if (host != this) return host->present(std::move(screen), animated, std::move(done));
    if (!screen || screen.get() == this || screen->parent_ || screen->presenting_) return false;
    if (!isShown() && !presentation_) return false;
    if (!presentation_) {
        startPresenting(std::move(screen), animated, std::move(done));
        return true;
    }
    if (!presentation_->leaving || presentation_->next) return false;
    presentation_->next = {std::move(screen), animated, std::move(done)};
    return true;
}

void Screen::startPresenting(ScreenRef screen, bool animated, std::function<void()> done) {
    const auto self = weak_from_this().lock();
    presentation_ = std::make_unique<Presentation>(Presentation{screen});
    screen->presenting_ = this;
    auto& transition = presentation_->transition;
    transition.begin([this, self, screen, animated, done = std::move(done)] {
        view_->setHidden(true);
        runLater(done);
        didDisappear(animated);
        screen->didAppear(animated);
    });
    const int number = transition.number();
    disappear(animated);
    screen->appear(animated);
    if (!presentation_ || presentation_->screen != screen) return;
    if (presentation_->transition.number() != number) return;

    View* layer = Window::shared().layer(Window::Layer::Screens);
    layer->addSubview(screen->view());
    screen->place(layer->bounds());
    if (animated) {
        withoutAnimation([&] { screen->view()->setY(layer->height()); });
        screen->view()->layoutIfNeeded();
    }
    presentation_->transition.run(animated ? presentSeconds : 0, [&] { screen->view()->setY(0); });
}

void Screen::dismiss(bool animated, std::function<void()> done) {
    Screen* host = outermost();
    const bool covered = host->presentation_ && !host->presentation_->leaving;
    if (!covered && host->presenting_) host = host->presenting_;
    if (!host->presentation_) return runLater(done);
    if (done) host->presentation_->whenGone.push_back(std::move(done));
    if (!host->presentation_->leaving) host->startDismissing(animated);
}

/// Whatever the presented screen has itself presented goes too; only the front one is seen to go.
void Screen::startDismissing(bool animated) {
    const auto self = weak_from_this().lock();
    const ScreenRef screen = presentation_->screen;
    presentation_->transition.finish();
    if (!presentation_ || presentation_->screen != screen || presentation_->leaving) return;

    presentation_->leaving = true;
    ScreenRef front = screen;
    while (front->presentation_) front = front->presentation_->screen;
    auto& transition = presentation_->transition;
    transition.begin([this, self, screen, front, animated] {
        front->didDisappear(animated);
        screen->dropPresented();
        screen->takeOut();
        screen->presenting_ = nullptr;
        didAppear(animated);
        platform::later([screen] {}); // what it calls may still be running
        if (!presentation_ || presentation_->screen != screen) return;
        const auto gone = std::move(presentation_);
        for (const auto& done : gone->whenGone) runLater(done);
        if (gone->next) {
            startPresenting(gone->next->screen, gone->next->animated, gone->next->done);
        }
    });
    const int number = transition.number();
    view_->setHidden(false);
    front->disappear(animated);
    appear(animated);
    if (!presentation_ || presentation_->screen != screen) return;
    if (presentation_->transition.number() != number) return;

    View* layer = Window::shared().layer(Window::Layer::Screens);
    place(layer->bounds());
    presentation_->transition.run(animated ? presentSeconds : 0,
                                  [&] { front->view()->setY(layer->height()); });
}

/// At once, with all that lies over it. The screen itself stays as hidden as it is.
void Screen::dropPresented() {
    if (!presentation_) return;
    presentation_->transition.finish();
    if (!presentation_) return;
    const auto gone = std::move(presentation_);
    const ScreenRef screen = gone->screen;
    screen->dropPresented();
    screen->disappear(false);
    screen->didDisappear(false);
    screen->takeOut();
    screen->presenting_ = nullptr;
    platform::later([screen] {});
    for (const auto& done : gone->whenGone) runLater(done);
    if (gone->next) runLater(gone->next->done);
}

Screen* Screen::presented() const {
    const auto& presentation = outermost()->presentation_;
    return presentation && !presentation->leaving ? presentation->screen.get() : nullptr;
}

Screen* Screen::presenting() const { return outermost()->presenting_; }

Screen* Screen::frontmost() {
    if (Screen* over =
            presentation_ && !presentation_->leaving ? presentation_->screen.get() : nullptr) {
        return over->frontmost();
    }
    Screen* child = visibleChild();
    return child ? child->frontmost() : this;
}

// Full screen

void Screen::showFullScreen(View* view, Turn turn, bool animated) {
    leaveFullScreen(false);
    View* home = view->superview();
    if (!home || !home->shownIn()) return;
    const auto index = std::ranges::find(home->subviews(), view) - home->subviews().begin();
    fullScreen_.reset(
        new FullScreen{view, view->life(), home, home->life(), int(index), view->frame()});
    const double degrees = turn == Turn::Upright ? 0 : turn == Turn::Left ? -90 : 90;
    auto& window = Window::shared();
    View* layer = window.layer(Window::Layer::FullScreen);
    withoutAnimation([&] {
        const QRectF start = home->convertTo(layer, view->frame());
        layer->addSubview(view);
        view->setFrame(start);
    });
    window.turnDialogs(degrees);
    animate(animated ? turnSeconds : 0, [&] {
        view->setRotation(degrees);
        view->setFrame(layer->bounds());
        view->layoutIfNeeded();
    });
}

void Screen::leaveFullScreen(bool animated) {
    if (!fullScreen_) return;
    Window::shared().turnDialogs(0);
    const auto place = std::shared_ptr<FullScreen>(std::move(fullScreen_));
    if (place->viewLife.expired()) return;
    const auto putBack = [place] {
        if (place->viewLife.expired()) return;
        withoutAnimation([&] {
            place->view->setRotation(0);
            if (place->homeLife.expired()) {
                place->view->removeFromSuperview();
                return;
            }
            place->home->insertSubview(place->view, place->index);
            place->view->setFrame(place->frame);
        });
    };
    if (!animated || place->homeLife.expired()) return putBack();
    animate(
        turnSeconds,
        [&] {
            place->view->setRotation(0);
            place->view->setFrame(place->home->convertTo(place->view->superview(), place->frame));
            place->view->layoutIfNeeded();
        },
        putBack);
}

View* Screen::fullScreenView() const {
    return fullScreen_ && !fullScreen_->viewLife.expired() ? fullScreen_->view : nullptr;
}

} // namespace ui
