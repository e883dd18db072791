#include <algorithm>
#include <map>

#include "platform/view/base/Animator.h"
#include "platform/view/base/Gesture.h"
#include "platform/view/screens/NavigationBar.h"
#include "platform/view/screens/TabBar.h"
#include "platform/view/screens/Transition.h"

namespace ui {
namespace {

constexpr double changeSeconds = 0.35;
constexpr double barSeconds = 0.2;
constexpr double edgeWidth = 24;   // where a swipe back may begin
constexpr double flingSpeed = 300; // of a short swipe that still goes back, in points a second
constexpr double lowerShift = 0.3; // how far the page below gives way, in parts of the width
constexpr double lowerShade = 0.1; // how dark the page below gets

/// Goes before whatever else could be dragged there.
class EdgeSwipe : public PanGesture {
public:
    using PanGesture::PanGesture;

protected:
    bool goesFirst() const override { return true; }
};

} // namespace

/// A screen of the stack, with the bars that come or go along with it.
class NavigationStack::Page : public View {
public:
    explicit Page(Screen& screen) : screen(screen), shade_(add<View>()) {
        shade_->setBackgroundColor(Qt::black);
        shade_->setTouchable(false);
        setHidden(true);
    }
    void setShade(double alpha) {
        addSubview(shade_); // on top
        shade_->setFrame(bounds());
        shade_->setAlpha(alpha);
    }

    Screen& screen;

private:
    View* shade_;
};

/// One screen in front takes the place of another.
struct NavigationStack::Change {
    ScreenRef from;
    ScreenRef to;
    bool isForward = false;
    bool isAnimated = false;
    bool isGivenUp = false; // a swipe that ends where it began
    std::vector<ScreenRef> gone{};
    bool barWasHidden = false;
};

struct NavigationStack::Private {
    explicit Private(NavigationStack& stack) : stack(stack) {}

    Page* page(Screen* screen);
    View* tabBar() const;
    bool hidesTabBar(const ScreenRef& front) const;
    void takeBarsFromPages(); // with which they have moved
    void lay(Screen* screen);
    void stand(Page& page, double place);
    void bringIn(Screen* front, bool isAnimated);
    void moveFor(double seconds);
    void endMove();
    void putAway();

    NavigationStack& stack;
    bool barHidden = false;
    bool tabBarHidden = false;
    bool edgeSwipe = true;

    View* pages = nullptr;
    NavigationBar* bar = nullptr;
    std::map<const Screen*, Page*> pageOf;
    Transition transition;
    std::shared_ptr<Change> swipe;
    bool titlesMove = false; // in the bar, which all of the pages have

    // The pages go on from where they are seen when something else cuts a change short.
    platform::Timer moving;
    std::vector<ScreenRef> leaving; // no longer in the stack, but maybe still seen
};

NavigationStack::NavigationStack(ScreenRef root) : private_(new Private(*this)) {
    adopt(root);
    screens_.push_back(std::move(root));
}

NavigationStack::~NavigationStack() {
    if (private_->bar) private_->bar->keepOnly(nullptr);
    private_->putAway();
    for (const auto& screen : screens_) {
        screen->takeOut();
        screen->parent_ = screen->navigation_ = nullptr;
    }
}

void NavigationStack::adopt(const ScreenRef& screen) {
    screen->navigation_ = this;
    screen->parent_ = this;
}

void NavigationStack::loadView() {
    auto* view = new View({{0, 0}, screenSize()});
    private_->pages = view->add<View>(view->bounds());
    private_->pages->setClips(true);
    private_->bar = view->add<NavigationBar>();
    auto* swipe = view->addGesture<EdgeSwipe>([this](PanGesture& pan) { swiped(pan); },
                                              PanGesture::Direction::Horizontal);
    swipe->shouldBegin = [this, swipe](const Touch& touch) {
        const double way = swipe->translation().x();
        return private_->edgeSwipe && screens_.size() > 1 && !private_->transition.isRunning() &&
               !top()->bar().hidesBack() && way > 0 && touch.position.x() - way < edgeWidth;
    };
    setView(view);
}

// Changing the stack

void NavigationStack::push(const ScreenRef& screen, bool animated) {
    settle();
    if (!screen || screen->parent_ || screen->presenting_) return;
    const ScreenRef from = screens_.back();
    adopt(screen);
    screens_.push_back(screen);
    change(std::make_shared<Change>(Change{from, screen, true, animated}));
}

void NavigationStack::pop(bool animated) {
    settle();
    if (screens_.size() > 1) popTo(screens_[screens_.size() - 2].get(), animated);
}

void NavigationStack::popToRoot(bool animated) { popTo(root(), animated); }

void NavigationStack::popTo(Screen* screen, bool animated) {
    settle();
    const auto found = std::ranges::find(screens_, screen, &ScreenRef::get);
    if (found == screens_.end() || found + 1 == screens_.end()) return;
    const ScreenRef from = screens_.back();
    std::vector<ScreenRef> gone(found + 1, screens_.end());
    screens_.erase(found + 1, screens_.end());
    change(std::make_shared<Change>(
        Change{from, screens_.back(), false, animated, false, std::move(gone)}));
}

void NavigationStack::setScreens(std::vector<ScreenRef> screens, bool animated) {
    if (screens.empty()) return;
    settle();
    const auto old = std::exchange(screens_, std::move(screens));
    std::vector<ScreenRef> gone;
    std::ranges::copy_if(old, std::back_inserter(gone), [this](const ScreenRef& screen) {
        return std::ranges::find(screens_, screen) == screens_.end();
    });
    for (const auto& screen : screens_) adopt(screen);
    const bool isForward = std::ranges::find(old, screens_.back()) == old.end();
    change(std::make_shared<Change>(
        Change{old.back(), screens_.back(), isForward, animated, false, std::move(gone)}));
}

void NavigationStack::tapBack() {
    const ScreenRef asked = screens_.back();
    if (screens_.size() > 1 && asked->goesBack() && asked == screens_.back()) pop(true);
}

void NavigationStack::letGo(const std::vector<ScreenRef>& screens) {
    auto& p = *private_;
    for (const auto& screen : screens) {
        if (std::ranges::find(screens_, screen) != screens_.end()) continue; // it is back
        screen->parent_ = screen->navigation_ = nullptr;
        p.leaving.push_back(screen);
    }
    if (!p.moving.isRunning() && !p.transition.isRunning()) p.putAway();
}

void NavigationStack::Private::putAway() {
    const auto gone = std::exchange(leaving, {});
    for (const auto& screen : gone) {
        if (screen->parent_ == &stack) continue; // it is back
        const auto page = pageOf.extract(screen.get());
        if (!page) continue;
        const View* view = screen->view_; // may be elsewhere by now
        if (view && view->isInside(page.mapped())) screen->takeOut();
        page.mapped()->removeFromSuperview();
    }
    platform::later([gone] {}); // the caller may be one of them
}

// Showing the stack

void NavigationStack::change(const std::shared_ptr<Change>& change) {
    if (!isShown() || change->from == change->to) {
        const bool isSeen = phase_ != Phase::Hidden && change->to->isLoaded();
        if (change->from != change->to) change->from->vanish();
        if (isSeen) placeChildren();
        return letGo(change->gone);
    }
    if (begin(change)) private_->bringIn(change->to.get(), change->isAnimated);
}

/// Prepares the pages to be moved. False when a callback has already changed the stack again.
bool NavigationStack::begin(const std::shared_ptr<Change>& change) {
    auto& p = *private_;
    p.transition.begin([this, change] { end(*change); });
    p.moveFor(0); // the callbacks may change the stack again before anything is seen
    const int number = p.transition.number();
    const bool hadBar = !p.barHidden;
    const bool hadTabBar = !p.tabBarHidden;
    change->barWasHidden = p.barHidden;
    change->from->disappear(change->isAnimated);
    if (!p.transition.isAt(number)) return false;
    change->to->appear(change->isAnimated);
    if (!p.transition.isAt(number)) return false;

    const bool hasBar = !p.barHidden;
    const bool hasTabBar = !p.hidesTabBar(change->to);
    p.tabBarHidden = !hasTabBar;
    p.lay(change->to.get());
    if (!p.transition.isAt(number)) return false;
    Page* from = p.page(change->from.get());
    Page* to = p.page(change->to.get());

    // A bar that only one of the screens has moves along with that one.
    p.titlesMove = hadBar && hasBar;
    if (hasBar) p.bar->put(&change->to->bar());
    if (hasBar && !hadBar) p.bar->keepOnly(&change->to->bar());
    const auto hang = [&](View* bar, View* home, bool had, bool has) {
        if (!had && !has) return;
        (had == has ? home : has ? to : from)->addSubview(bar);
        bar->setHidden(false);
    };
    hang(p.bar, view(), hadBar, hasBar);
    if (View* tabBar = p.tabBar()) hang(tabBar, parent_->view(), hadTabBar, hasTabBar);

    if (!to->isHidden()) return true; // it turns round where it is
    to->setHidden(false);
    if (change->isForward) p.pages->bringSubviewToFront(to);
    else p.pages->sendSubviewToBack(to);
    withoutAnimation([&] { p.stand(*to, change->isForward ? 1 : -1); });
    return true;
}

/// Also ends a change that a callback has cut short before the new front screen was told to appear.
void NavigationStack::end(const Change& change) {
    auto& p = *private_;
    const ScreenRef& front = change.isGivenUp ? change.from : change.to;
    const ScreenRef& other = change.isGivenUp ? change.to : change.from;
    const auto isStillInFront = [&] { return top() == front.get() && !p.transition.isRunning(); };
    p.swipe.reset();
    if (change.isGivenUp) {
        p.barHidden = change.barWasHidden;
        other->disappear(true);
        other->didDisappear(true);
    }
    if (isShown() && isStillInFront()) front->appear(change.isAnimated);
    placeChildren();
    other->didDisappear(change.isAnimated);
    letGo(change.gone);
    if (isStillInFront()) front->didAppear(change.isAnimated);
}

/// The end of one change may begin the next.
void NavigationStack::settle() {
    auto& p = *private_;
    if (p.swipe && p.swipe->isGivenUp) p.bringIn(p.swipe->from.get(), true);
    while (p.transition.isRunning()) p.transition.finish();
    // The next tab gets the tab bar, which is not to move on with a page of this one.
    const auto* tabs = dynamic_cast<TabScreen*>(parent_);
    if (tabs && tabs->selectedScreen() != this && p.moving.isRunning()) p.endMove();
}

/// The front screen fills the stack, the others are hidden, and all bars are in their own places.
void NavigationStack::placeChildren() {
    auto& p = *private_;
    if (p.transition.isRunning()) return;
    const ScreenRef top = screens_.back();
    p.pages->setFrame(view()->bounds());
    p.tabBarHidden = p.hidesTabBar(top);
    p.lay(top.get());
    if (p.transition.isRunning() || top != screens_.back() || p.moving.isRunning()) return;
    for (const auto& [screen, page] : p.pageOf) page->setHidden(screen != top.get());
    p.stand(*p.page(top.get()), 0);

    p.takeBarsFromPages();
    p.bar->setFrame(0, 0, view()->width(), navigationBarHeight);
    p.bar->setHidden(p.barHidden);
    p.bar->keepOnly(&top->bar());
    p.bar->put(&top->bar());
    top->bar().moveTitle(0, 1);
    if (View* tabBar = p.tabBar()) tabBar->setHidden(p.tabBarHidden);
}

void NavigationStack::Private::takeBarsFromPages() {
    stack.view()->addSubview(bar);
    if (View* below = tabBar()) stack.parent_->view()->addSubview(below);
}

NavigationStack::Page* NavigationStack::Private::page(Screen* screen) {
    Page*& page = pageOf[screen];
    if (!page) page = pages->add<Page>(*screen);
    return page;
}

View* NavigationStack::Private::tabBar() const {
    auto* tabs = dynamic_cast<TabScreen*>(stack.parent_);
    return tabs ? tabs->bar_ : nullptr;
}

/// True while a screen that hides the tab bar is anywhere on the stack, up to the one in front.
bool NavigationStack::Private::hidesTabBar(const ScreenRef& front) const {
    const auto end = std::ranges::find(stack.screens_, front);
    const auto hides = [](const ScreenRef& screen) { return screen->hidesTabBarWhenPushed; };
    return end != stack.screens_.begin() && std::any_of(stack.screens_.begin() + 1, end + 1, hides);
}

void NavigationStack::Private::lay(Screen* screen) {
    View* view = screen->view();
    if (screen->parent_ != &stack) return; // it has gone again while it loaded
    Page* page = this->page(screen);
    page->setSize(pages->size());
    if (!view->isInside(page) && screen->fullScreenView() != view) page->insertSubview(view, 0);
    const double top = barHidden ? 0 : navigationBarHeight;
    const double bottom = tabBar() && !tabBarHidden ? tabBarHeight : 0;
    screen->bar().setCanGoBack(screen != stack.root(), [this] { stack.tapBack(); });
    screen->place({0, top, page->width(), page->height() - top - bottom});
}

/// Where a page is on its way: 0 in front, 1 to the right of the stack, -1 below the page in front.
void NavigationStack::Private::stand(Page& page, double place) {
    const double width = pages->width();
    page.setX(width * (place > 0 ? place : lowerShift * place));
    page.setShade(lowerShade * std::max(-place, 0.0));
    if (titlesMove) page.screen.bar().moveTitle(width * lowerShift * place, 1 - std::abs(place));
}

/// Moves the page to the front from where it is seen. What lies over it leaves to the right, and
/// what lies below gives way.
void NavigationStack::Private::bringIn(Screen* front, bool isAnimated) {
    Animator::shared().step(); // the last frame may be long ago
    Page* page = this->page(front);
    const double x = page->QQuickItem::x() / pages->width();
    const double way = x > 0 ? x : -x / lowerShift;
    const double seconds = isAnimated ? changeSeconds * way : 0;
    if (seconds > 0) moveFor(seconds);
    else moving.stop();
    transition.run(seconds, [&] {
        double place = -1;
        for (View* other : pages->subviews()) {
            if (other == page) place = 0;
            if (!other->isHidden()) stand(static_cast<Page&>(*other), place);
            if (other == page) place = 1;
        }
    });
}

/// Until then nothing is put in its place, also when something else cuts the change short.
void NavigationStack::Private::moveFor(double seconds) {
    moving.once(std::chrono::duration_cast<platform::Clock::duration>(
                    std::chrono::duration<double>(seconds)),
                [this] { endMove(); });
}

void NavigationStack::Private::endMove() {
    moving.stop();
    stack.placeChildren();
    stack.letGo({});
}

// Swiping back

void NavigationStack::swiped(PanGesture& pan) {
    auto& p = *private_;
    if (pan.state() == Gesture::State::Began) {
        const auto swipe = std::make_shared<Change>(
            Change{screens_.back(), screens_[screens_.size() - 2], false, true, true});
        if (begin(swipe)) p.swipe = swipe;
    }
    const auto swipe = p.swipe;
    if (!swipe) return;
    const double part = std::clamp(pan.translation().x() / p.pages->width(), 0.0, 1.0);
    withoutAnimation([&] {
        p.stand(*p.page(swipe->from.get()), part);
        p.stand(*p.page(swipe->to.get()), part - 1);
    });
    if (pan.state() == Gesture::State::Began || pan.state() == Gesture::State::Changed) return;

    const double speed = pan.velocity().x();
    const bool isFar = speed > flingSpeed || (part > 0.5 && speed > -flingSpeed);
    const bool goes = pan.state() == Gesture::State::Ended && isFar && swipe->from->goesBack() &&
                      p.swipe == swipe;
    if (p.swipe != swipe) return;
    if (goes) {
        swipe->isGivenUp = false;
        swipe->gone = {swipe->from};
        screens_.pop_back();
    }
    p.bringIn((goes ? swipe->to : swipe->from).get(), true);
}

void NavigationStack::setEdgeSwipe(bool enabled) { private_->edgeSwipe = enabled; }

// The bar

void NavigationStack::setBarHidden(bool hidden, bool animated) {
    auto& p = *private_;
    if (hidden == p.barHidden) return;
    p.barHidden = hidden;
    const auto placeAll = [this] {
        if (isShown()) placeChildren();
    };
    // While screens come or go, the bar follows them.
    if (p.transition.isRunning()) return;
    if (phase_ != Phase::Shown) return platform::later(placeAll); // it may have been placed already
    if (!animated) return placeChildren();
    p.bar->setHidden(false);
    withoutAnimation([&] { p.bar->setY(hidden ? 0 : -navigationBarHeight); });
    animate(
        this, barSeconds,
        [&] {
            p.bar->setY(hidden ? -navigationBarHeight : 0);
            p.lay(top());
        },
        placeAll);
}

bool NavigationStack::isBarHidden() const { return private_->barHidden; }

} // namespace ui
