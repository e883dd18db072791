/*
 * Gives screens their shared behaviour: page statistics, loading, notices and moves on the
 * navigation stack. loadedFor_ holds the number of the sign-in that the page was last loaded for;
 * it is empty before the first load, and a different number makes the page load again when it
 * appears. The stack methods first check that the screen is still on a stack, so a late answer
 * can't push from a page that was left.
 */
#include "app/LXViewController.h"

#include <algorithm>
#include <utility>

#include "api/client/UserDataCenter.h"
#include "app/LXCustomNavigationController.h"
#include "app/Usage.h"
#include "platform/partners/Partners.h"
#include "ui/Artwork.h"

namespace {

platform::Analytics& analytics() { return *platform::Partners::shared().analytics; }

} // namespace

void LXViewController::viewDidLoad() { view()->setBackgroundColor(artwork::pageGray); }

void LXViewController::viewWillAppear(bool animated) {
    if (hidesNavigationBar && navigation()) navigation()->setBarHidden(true, animated);
    analytics().pageBegins(pageName());
    const auto* tab = dynamic_cast<LXCustomNavigationController*>(navigation());
    // Only the tab's first screen counts as a change of tab, not those pushed onto it.
    if (tab && tab->root() == this) countEvent("tab", "tab_change", tab->iconTitle);
    // The first load starts here already. It sets loadedFor_, so viewDidAppear() doesn't load a
    // second time.
    if (!loadedFor_) loadNow();
}

/// A page that was loaded before is loaded again only once it has come to rest: the student may
/// give up the swipe, and the page that she leaves has then told the service what she did there.
void LXViewController::viewDidAppear(bool animated) {
    Screen::viewDidAppear(animated);
    if (loadedFor_ != UserDataCenter::signIn()) loadNow();
}

void LXViewController::viewWillDisappear(bool animated) {
    if (hidesNavigationBar && navigation()) navigation()->setBarHidden(false, animated);
    analytics().pageEnds(pageName());
}

void LXViewController::loadAgain() {
    if (isShown()) return loadNow();
    // A hidden page is only marked, and viewDidAppear() loads it. One that was never loaded stays
    // empty, since viewWillAppear() will load it anyway.
    if (loadedFor_) loadedFor_ = -1; // no sign-in has that number
}

void LXViewController::loadNow() {
    // Noted before loading, so that a sign-in during the load still counts as a change.
    loadedFor_ = UserDataCenter::signIn();
    load();
}

// Only a null name falls back to the title; one that was set to an empty text is used as it is.
QString LXViewController::pageName() const { return logPageName.isNull() ? title() : logPageName; }

Content& LXViewController::content() {
    // Made at first use, so contentView() isn't asked before something needs it.
    if (!content_) content_.emplace(contentView(), [this] { load(); });
    return *content_;
}

void LXViewController::showTipsWithText(const QString& title, const QString& tipsText,
                                        const QString& imageName, ui::View* inView,
                                        std::function<void()> onTouch) {
    content().setNotice(inView->add<TipsView>(Tips{title, tipsText, imageName},
                                              inView->bounds().size(), std::move(onTouch)));
}

void LXViewController::showTipsViewWithType(Tips::Type type, ui::View* inView,
                                            std::function<void()> onTouch) {
    const auto preset = Tips::of(type);
    showTipsWithText(preset.title, preset.hint, preset.imageName, inView, std::move(onTouch));
}

void LXViewController::showLoadingAnimationInView(ui::View* view) {
    removeAnimationView(); // the new one goes on in its place
    content().setNotice(view->add<LoadingView>());
}

void LXViewController::setCanDragBack(bool canDragBack) {
    canDragBack_ = canDragBack;
    // The swipe needs a screen to go back to, so it stays off at the root. Without a navigation
    // stack only the wish is kept.
    if (navigation())
        navigation()->setEdgeSwipe(canDragBack && navigation()->screens().size() >= 2);
}

void LXViewController::pushView(const ui::ScreenRef& screen) {
    if (isOnStack()) navigation()->push(screen);
}

void LXViewController::pushWithoutTabBar(const ui::ScreenRef& screen) {
    screen->hidesTabBarWhenPushed = true;
    pushView(screen);
}

bool LXViewController::isOnStack() const {
    if (!navigation()) return false;
    const auto& screens = navigation()->screens();
    return std::ranges::find(screens, this, &ui::ScreenRef::get) != screens.end();
}

void LXViewController::popView() { leave(true); }
void LXViewController::popViewWithoutAnimation() { leave(false); }

void LXViewController::leave(bool animated) {
    if (!isOnStack() || navigation()->root() == this) return;
    auto stack = navigation()->screens();
    // Takes out this screen wherever it stands: if B leaves A, B, C, then A, C remain and C stays
    // in front.
    std::erase_if(stack, [this](const auto& screen) { return screen.get() == this; });
    navigation()->setScreens(std::move(stack), animated);
}

void LXViewController::popView(ui::Screen* screen, bool animated) {
    if (navigation()) navigation()->popTo(screen, animated);
}

void LXViewController::popToSelf(bool animated) { popView(this, animated); }

void LXViewController::giveWayTo(const ui::ScreenRef& next, const ui::Screen* kept) {
    if (!isOnStack()) return;
    auto stack = navigation()->screens();
    const auto place = std::ranges::find(stack, this, &ui::ScreenRef::get);
    // Searched only below this screen. If kept is null or isn't there, the result is place, and
    // nothing but this screen is replaced.
    const auto below = std::ranges::find(stack.begin(), place, kept, &ui::ScreenRef::get);
    next->hidesTabBarWhenPushed = true;
    *place = next;
    // With R, K, A, this and kept = K, the stack becomes R, K, next. The replacement is done
    // first, because erasing makes place invalid.
    if (below != place) stack.erase(below + 1, place);
    navigation()->setScreens(std::move(stack), true);
}
