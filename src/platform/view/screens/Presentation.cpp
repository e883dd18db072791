/*
 * Lets one screen cover another, and lets a single view fill the window. The outermost screen acts
 * as host: its presentation_ holds the screen on top, the transition, the callbacks for its end
 * and at most one successor. present() leads to startPresenting(), dismiss() to startDismissing()
 * and endDismissing(), which starts the successor. Callbacks in between may change the
 * presentation, so the steps ask after them whether their movement still counts. Full screen works
 * apart from this, by moving a view into a layer of its own and remembering the way home.
 */
#include "platform/view/screens/Presentation.h"

#include <algorithm>

#include "platform/core/Clock.h"

namespace ui {
namespace {

constexpr double presentSeconds = 0.4;
constexpr std::chrono::milliseconds turnTime(300);

void runLater(const std::function<void()>& function) {
    if (function) platform::later(function);
}

void turn(View* view, double degrees, const QRectF& frame, bool animated) {
    animate(animated ? std::chrono::duration<double>(turnTime).count() : 0, [&] {
        view->setRotation(degrees);
        view->setFrame(frame);
        view->layoutIfNeeded();
    });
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
    // Only a presentation that is leaving can have a successor, and only one. A refused caller
    // gets false, and its done is not called.
    if (!presentation_->leaving || presentation_->next) return false;
    presentation_->next = {std::move(screen), animated, std::move(done)};
    return true;
}

/// Says, after callbacks, whether they have left the present movement alone.
std::function<bool()> Screen::presentationGoesOn() const {
    // Take this after begin() and before the first callback, since it captures the number of the
    // movement at that moment.
    const Transition* transition = &presentation_->transition;
    return weakly(transition,
                  [transition, number = transition->number()] { return transition->isAt(number); });
}

void Screen::startPresenting(ScreenRef next, bool animated, std::function<void()> done) {
    const auto self = weak_from_this().lock();
    presentation_ = std::make_unique<Presentation>(Presentation{std::move(next)});
    const ScreenRef screen = presentation_->screen; // callbacks may end the presentation
    screen->presenting_ = this;
    presentation_->transition.begin([this, self, screen, animated, done = std::move(done)] {
        // Not before the end, as the host is still seen while the other screen rises over it.
        view_->setHidden(true);
        runLater(done);
        didDisappear(animated);
        screen->didAppear(animated);
    });
    const auto goesOn = presentationGoesOn();
    disappear(animated);
    if (!goesOn()) return;
    View* view = screen->view();
    if (!goesOn()) return;

    View* layer = Window::shared().layer(Window::Layer::Screens);
    layer->addSubview(view);
    screen->appear(animated);
    if (goesOn()) screen->place(layer->bounds());
    if (goesOn() && animated) {
        // Starts just below the layer, without animation, so that run() can bring it up to 0.
        withoutAnimation([&] { view->setY(layer->height()); });
        view->layoutIfNeeded();
    }
    if (!goesOn()) return;
    presentation_->transition.run(animated ? presentSeconds : 0, [&] { view->setY(0); });
}

void Screen::dismiss(bool animated, std::function<void()> done) {
    Screen* host = outermost();
    const bool covered = host->presentation_ && !host->presentation_->leaving;
    // What lies on top goes first, otherwise the host itself. With A showing B showing C, a first
    // call on B removes C; a second one, while C is still leaving, removes B.
    if (!covered && host->presenting_) host = host->presenting_;
    if (!host->presentation_) return runLater(done);
    if (done) host->presentation_->whenGone.push_back(std::move(done));
    if (!host->presentation_->leaving) host->startDismissing(animated);
}

/// Whatever the presented screen has itself presented goes too; only the front one is seen to go.
void Screen::startDismissing(bool animated) {
    const auto self = weak_from_this().lock();
    const ScreenRef screen = presentation_->screen;
    // Ends a presentation that is still rising. Its callbacks may already have dismissed or
    // replaced the screen, hence the check.
    presentation_->transition.finish();
    if (presented() != screen.get()) return;

    presentation_->leaving = true;
    ScreenRef front = screen;
    while (front->presented()) front = front->presentation_->screen;
    presentation_->transition.begin([this, self, screen, front, animated] {
        front->didDisappear(animated);
        endDismissing(screen, animated);
    });
    const auto goesOn = presentationGoesOn();
    View* layer = Window::shared().layer(Window::Layer::Screens);
    // It was hidden at the end of startPresenting() and has to be back before the front screen
    // slides away.
    view_->setHidden(false);
    front->disappear(animated);
    if (goesOn()) appear(animated);
    if (goesOn()) place(layer->bounds());
    if (!goesOn()) return;
    presentation_->transition.run(animated ? presentSeconds : 0, [&] {
        if (front->view_) front->view_->setY(layer->height());
    });
}

void Screen::endDismissing(const ScreenRef& screen, bool animated) {
    screen->leaveWindow();
    didAppear(animated);
    // A present() from didAppear() still finds this presentation leaving, so it is stored in next
    // and started below.
    if (!presentation_ || presentation_->screen != screen) return;
    const auto gone = std::move(presentation_);
    for (const auto& done : gone->whenGone) runLater(done);
    if (gone->next) startPresenting(gone->next->screen, gone->next->animated, gone->next->done);
}

/// Takes the screen out of the window at once, with all that lies over it.
void Screen::leaveWindow() {
    const auto self = shared_from_this();
    // Finishing a dismissal may start its successor, whose own transition then has to be finished
    // too.
    while (presentation_ && presentation_->transition.isRunning()) {
        presentation_->transition.finish();
    }
    // Moved out first, then emptied from the top down. Callers who wait are still told, also the
    // one whose screen never came.
    if (const auto gone = std::move(presentation_)) {
        gone->screen->leaveWindow();
        for (const auto& done : gone->whenGone) runLater(done);
        if (gone->next) runLater(gone->next->done);
    }
    vanish();
    takeOut();
    presenting_ = nullptr;
    platform::later([self] {}); // the caller may be one of its callbacks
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

void Screen::showFullScreen(View* view, Turn side, bool animated) {
    // Puts an earlier view back before anything is read: if it were the same view, its home would
    // otherwise be the layer.
    endFullScreen();
    View* home = view->superview();
    if (!home || !home->shownIn()) return;
    const auto index = std::ranges::find(home->subviews(), view) - home->subviews().begin();
    fullScreen_.reset(new FullScreen{view, home, int(index), view->frame()});
    const double degrees = side == Turn::Upright ? 0 : side == Turn::Left ? -90 : 90;
    auto& window = Window::shared();
    View* layer = window.layer(Window::Layer::FullScreen);
    withoutAnimation([&] {
        // The same place in the coordinates of the layer, so that the turn starts where the view
        // was seen.
        const QRectF start = home->convertTo(layer, view->frame());
        layer->addSubview(view);
        view->setFrame(start);
    });
    window.turnDialogs(degrees);
    window.setBackgroundColor(Qt::black);
    turn(view, degrees, layer->bounds(), animated);
}

void Screen::leaveFullScreen(bool animated) {
    if (!fullScreen_) return;
    auto& [view, home, index, frame, wayBack] = *fullScreen_;
    if (!animated || !view || !home) return endFullScreen();
    if (wayBack.isRunning()) return;
    Window::shared().turnDialogs(0);
    wayBack.once(turnTime, [this] { endFullScreen(); });
    turn(view.get(), 0, home->convertTo(view->superview(), frame), true);
}

/// Puts the view back at once, also when it is already on its way.
void Screen::endFullScreen() {
    const auto place = std::move(fullScreen_);
    if (!place) return;
    Window::shared().turnDialogs(0);
    Window::shared().setBackgroundColor(Qt::white);
    View* view = place->view.get();
    if (!view || !view->superview()) return; // it was taken away meanwhile
    // With its home gone the view has no place to return to, so what removeFromSuperview() hands
    // back is dropped.
    if (!place->home) return view->removeFromSuperview().reset();
    withoutAnimation([&] {
        view->setRotation(0);
        place->home->insertSubview(view, place->index);
        view->setFrame(place->frame);
    });
}

View* Screen::fullScreenView() const {
    // Null again as soon as the way back begins; from then on NavigationStack may put the view
    // into its page.
    return fullScreen_ && !fullScreen_->wayBack.isRunning() ? fullScreen_->view.get() : nullptr;
}

} // namespace ui
