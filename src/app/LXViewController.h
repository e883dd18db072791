#pragma once

#include <functional>
#include <optional>

#include "app/Content.h"
#include "app/TipsView.h"
#include "platform/view/screens/Screen.h"

/// The base of every screen: how its content is loaded, its background, page-view logging, tips for
/// empty and failed pages, the loading animation, and short ways to push and pop.
class LXViewController : public ui::Screen {
public:
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewDidAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;
    void viewDidDisappear(bool) override {
        if (loadsEachTime) loadAgain();
    }

    /// Asks the service for what the page shows. A screen with such content says here how, and
    /// calls it neither when it is made nor when it appears: it is called when the page is first
    /// seen, and again when it is seen after a new sign-in, as what it asked for before may have
    /// been refused, or answered for a guest. So it keeps what the student has typed or picked.
    ///
    ///     void load() override { list_->refresh(); }
    ///
    /// Tips and a pull from the top do the same. Nothing else goes out twice: what a tap has begun
    /// ends with the sign-in, its indicators end in `ended`, and the button waits for the next tap.
    virtual void load() {}
    /// Loads what has changed at the service: at once, or when the page is seen next.
    void loadAgain();

    QString logPageName;             // null: the title
    bool hidesNavigationBar = false; // while it is seen
    bool loadsEachTime = false;      // that it is seen, as its content changes meanwhile

    /// Tips in the middle of a view, in place of those shown before. A tap runs the action. A null
    /// title or picture name stands for "nothing here".
    void showTipsWithText(const QString& title, const QString& tipsText, const QString& imageName,
                          ui::View* inView, std::function<void()> onTouch = {});
    void showTipsViewWithType(Tips::Type type, ui::View* inView,
                              std::function<void()> onTouch = {});
    void removeTipsView() { content().setNotice(nullptr); }
    void showLoadingAnimationInView(ui::View* view); // in place of tips, too
    void removeAnimationView() { removeTipsView(); }

    void setCanDragBack(bool canDragBack); // by a swipe from the edge
    bool canDragBack() const { return canDragBack_; }

    /// False already while the screen slides away, when a late answer must not move other screens.
    bool isOnStack() const;
    bool isOnTop() const { return navigation() && navigation()->top() == this; }

    // Nothing happens on a screen that is in no navigation stack, or is leaving it.
    void pushView(const ui::ScreenRef& screen);
    void pushWithoutTabBar(const ui::ScreenRef& screen); // the screens after it have none either
    void popView(); // what was opened over this screen meanwhile stays
    void popViewWithoutAnimation();
    void popView(ui::Screen* screen, bool animated = true);
    void popToSelf(bool animated = true);
    /// The next screen takes the place of this one, and of those between it and `kept`, if that is
    /// in the stack. What was opened over this one meanwhile stays in front.
    void giveWayTo(const ui::ScreenRef& next, const ui::Screen* kept = nullptr);

protected:
    /// The completion of a request that `load` makes, with all that Content does for it.
    ///
    ///     LXTextCommand().getTextWithPosition("1", loading([this](auto& output) {
    ///         hint_->setText(output.text);
    ///     }));
    template <class Show>
    Loading<Show> loading(Show show) {
        return {content(), std::move(show)};
    }
    Content& content();
    virtual ui::View* contentView() { return view(); } // where the content is shown

private:
    QString pageName() const;
    void loadNow();
    void leave(bool animated);

    std::optional<int> loadedFor_; // the sign-in under which it was last loaded

    std::optional<Content> content_;
    bool canDragBack_ = true;
};
