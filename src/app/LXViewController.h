#pragma once

#include <QPointer>
#include <functional>

#include "app/TipsView.h"
#include "platform/view/pictures/ImageView.h"
#include "platform/view/screens/Screen.h"

/// The base of every screen: its background, page-view logging, tips for empty and failed pages,
/// the loading animation, and short ways to push and pop.
class LXViewController : public ui::Screen {
public:
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

    QString logPageName;             // null: the title
    bool hidesNavigationBar = false; // while it is seen

    /// Tips in the middle of a view, in place of those shown before. A tap runs the action. A null
    /// title or picture name stands for "nothing here".
    void showTipsWithText(const QString& title, const QString& tipsText, const QString& imageName,
                          ui::View* inView, std::function<void()> onTouch = {});
    void showTipsViewWithType(Tips::Type type, ui::View* inView,
                              std::function<void()> onTouch = {});
    void removeTipsView();
    void refreshView(); // what a tap on the tips does

    void showLoadingAnimationInView(ui::View* view);
    void removeAnimationView();

    void setCanDragBack(bool canDragBack); // by a swipe from the edge
    bool canDragBack() const { return canDragBack_; }

    /// False already while it slides away, when an answer that comes must not move other screens.
    bool isOnStack() const;
    bool isOnTop() const { return navigation() && navigation()->top() == this; }

    // Nothing happens on a screen that is in no navigation stack.
    void pushView(const ui::ScreenRef& screen);
    void pushWithoutTabBar(const ui::ScreenRef& screen); // nor is it there on the screens after it
    void popView(); // what was opened over this screen meanwhile stays
    void popViewWithoutAnimation();
    void popView(ui::Screen* screen, bool animated = true);
    void popToSelf(bool animated = true);
    /// The next screen takes the place of this one, and of those between it and `kept`, if that is
    /// in the stack. What was opened over this one meanwhile stays in front.
    void giveWayTo(const ui::ScreenRef& next, const ui::Screen* kept = nullptr);

private:
    QString pageName() const;
    void leave(bool animated);

    std::function<void()> onPressed_;
    // The views that hold these two may go before the screen does.
    QPointer<TipsView> tips_;
    QPointer<ui::ImageView> loading_;
    bool canDragBack_ = true;
};
