#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "platform/view/base/View.h"
#include "platform/view/controls/Button.h"

namespace ui {

class BarContent;
class NavigationStack;
class PanGesture;
class Screen;
class TabBar;
using ScreenRef = std::shared_ptr<Screen>;

/// One page of the application with its view. Life cycle: loadView, viewDidLoad (both when the view
/// is first asked for), viewWillAppear, viewDidLayout, viewDidAppear, viewWillDisappear,
/// viewDidDisappear. Being covered by another screen counts as disappearing. Shared by whoever
/// shows it; a popped or dismissed one is let go of soon after.
class Screen : public platform::Living, public std::enable_shared_from_this<Screen> {
public:
    Screen();
    ~Screen() override;
    Screen(const Screen&) = delete;
    Screen& operator=(const Screen&) = delete;

    View* view(); // loads it
    bool isLoaded() const { return view_ != nullptr; }
    bool isShown() const { return phase_ == Phase::Appearing || phase_ == Phase::Shown; }

    virtual void loadView(); // makes the root view with setView(); an empty one by default
    virtual void viewDidLoad() {}
    virtual void viewWillAppear(bool /*animated*/) {}
    virtual void viewDidLayout() {} // the root view has got its size, or a new one
    virtual void viewDidAppear(bool /*animated*/) {}
    virtual void viewWillDisappear(bool /*animated*/) {}
    virtual void viewDidDisappear(bool /*animated*/) {}

    // In a navigation stack. The screen owns the views that it puts into the bar.
    NavigationStack* navigation() const { return navigation_; }
    QString title() const { return title_; }
    void setTitle(const QString& title);
    void setTitleView(View* view);                // in place of the title; null: the title is back
    void setLeftItems(std::vector<View*> items);  // in place of the back button
    void setRightItems(std::vector<View*> items); // from the right edge inwards
    void setHidesBack(bool hides);                // no swiping back either
    void addToBar(View* view);                    // stays where it is put, below the status band
    bool hidesTabBarWhenPushed = false;
    /// Asked when the student goes back by button or swipe, not by pop(). False: the screen stays.
    virtual bool goesBack() { return true; }

    /// Over all other screens. One at a time: a second one is refused (false, and `done` isn't
    /// called) while the first is up, and waits while the first is on its way out.
    bool present(ScreenRef screen, bool animated = true, std::function<void()> done = {});
    /// What is presented over this screen, or else the presented screen that this one is part of.
    /// `done` is called later, also when there was nothing to dismiss.
    void dismiss(bool animated = true, std::function<void()> done = {});
    Screen* presented() const;  // over this screen and those around it
    Screen* presenting() const; // what this screen, or the one that it is part of, lies over

    /// Shows one of its views over the whole window, turned a quarter to the left or the right, and
    /// puts it back. The view itself, which may be the root view, goes on as it is.
    enum class Turn { Upright, Left, Right };
    void showFullScreen(View* view, Turn side, bool animated = true);
    void leaveFullScreen(bool animated = true);
    View* fullScreenView() const;

protected:
    void setView(View* view); // owned by the screen

private:
    friend class NavigationStack;
    friend class TabScreen;
    friend class Window;
    enum class Phase { Hidden, Loading, Appearing, Shown, Disappearing };
    struct Presentation; // of another screen by this one
    struct FullScreen;

    bool isEnding() const override;

    // What whoever shows a screen calls, in this order
    void appear(bool animated);
    void place(const QRectF& frame);
    void didAppear(bool animated);
    void disappear(bool animated);
    void didDisappear(bool animated);
    void vanish(); // the last two at once, as far as they are still due

    // Of screens that show others
    virtual Screen* visibleChild() const { return nullptr; }
    virtual void placeChildren() {}
    virtual void settle() {} // ends what still moves

    Screen* outermost() const;
    Screen* frontmost();
    void takeOut(); // of the tree of views
    BarContent& bar();
    void startPresenting(ScreenRef screen, bool animated, std::function<void()> done);
    void startDismissing(bool animated);
    void endDismissing(const ScreenRef& screen, bool animated);
    std::function<bool()> presentationGoesOn() const;
    void leaveWindow();
    void endFullScreen();

    View* view_ = nullptr;
    Phase phase_ = Phase::Hidden;
    QSizeF placed_{-1, -1};
    Screen* parent_ = nullptr; // the stack or the tabs that it is part of
    NavigationStack* navigation_ = nullptr;
    QString title_;
    std::unique_ptr<BarContent> bar_;
    std::unique_ptr<Presentation> presentation_;
    Screen* presenting_ = nullptr;
    std::unique_ptr<FullScreen> fullScreen_;
};

/// A stack of screens below a navigation bar.
class NavigationStack : public Screen {
public:
    explicit NavigationStack(ScreenRef root);
    ~NavigationStack() override;

    const std::vector<ScreenRef>& screens() const { return screens_; }
    Screen* top() const { return screens_.back().get(); }
    Screen* root() const { return screens_.front().get(); }

    void push(const ScreenRef& screen, bool animated = true);
    void pop(bool animated = true);                   // never the root
    void popTo(Screen* screen, bool animated = true); // nothing when it isn't below the top
    void popToRoot(bool animated = true);
    void setScreens(std::vector<ScreenRef> screens, bool animated = false);

    void setBarHidden(bool hidden, bool animated = false);
    bool isBarHidden() const;
    static Image& backPicture();     // of the back buttons made from now on; an arrow at first
    void setEdgeSwipe(bool enabled); // swipe from the left edge to go back
    void tapBack();                  // what the back button does

    void loadView() override;

private:
    class Page;
    struct Change;
    struct Private;

    Screen* visibleChild() const override { return top(); }
    void placeChildren() override;
    void settle() override;
    void adopt(const ScreenRef& screen);
    void letGo(const std::vector<ScreenRef>& screens);
    void change(const std::shared_ptr<Change>& change);
    bool begin(const std::shared_ptr<Change>& change);
    void end(const Change& change);
    void swiped(PanGesture& pan);

    std::unique_ptr<Private> private_;
    std::vector<ScreenRef> screens_;
};

/// Screens side by side, one shown at a time, chosen in a bar at the bottom.
class TabScreen : public Screen {
public:
    struct Tab {
        ScreenRef screen;
        QString title;
        Image image;
        Image selectedImage;
    };

    TabScreen();
    ~TabScreen() override;

    void setTabs(std::vector<Tab> tabs);
    const std::vector<Tab>& tabs() const { return tabs_; }
    void select(int index);
    int selected() const { return selected_; }
    Screen* selectedScreen() const;

    void loadView() override;

private:
    friend class NavigationStack;
    Screen* visibleChild() const override { return selectedScreen(); }
    void placeChildren() override;
    void showSelected(const ScreenRef& from);

    std::vector<Tab> tabs_;
    int selected_ = 0;
    TabBar* bar_ = nullptr;
};

} // namespace ui
