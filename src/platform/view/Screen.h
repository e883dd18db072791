#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "platform/view/Button.h"
#include "platform/view/View.h"

namespace ui {

class NavigationStack;
class Screen;
class TabBar;
using ScreenRef = std::shared_ptr<Screen>;

/// What a navigation bar shows for a screen. Views are owned by the bar once set.
struct NavigationItem {
    QString title;
    View* titleView = nullptr; // in place of the title
    std::vector<View*> left;   // in place of the back button
    std::vector<View*> right;  // from the right edge inwards
    bool hidesBack = false;
};

/// One page of the application with its view. Life cycle: loadView, viewDidLoad (both when the view
/// is first asked for), viewWillAppear, viewDidLayout, viewDidAppear, viewWillDisappear,
/// viewDidDisappear. Being covered by another screen counts as disappearing. Shared by whoever
/// shows it; a popped or dismissed one is let go of soon after.
class Screen : public platform::Living, public std::enable_shared_from_this<Screen> {
public:
    Screen();
    virtual ~Screen();
    Screen(const Screen&) = delete;
    Screen& operator=(const Screen&) = delete;

    View* view(); // loads it
    bool isLoaded() const { return view_ != nullptr; }
    bool isShown() const { return shown_; }

    virtual void loadView(); // makes the root view with setView(); an empty one by default
    virtual void viewDidLoad() {}
    virtual void viewWillAppear(bool /*animated*/) {}
    virtual void viewDidLayout() {} // the root view has got its size, or a new one
    virtual void viewDidAppear(bool /*animated*/) {}
    virtual void viewWillDisappear(bool /*animated*/) {}
    virtual void viewDidDisappear(bool /*animated*/) {}

    // In a navigation stack
    NavigationStack* navigation() const { return navigation_; }
    QString title() const { return item_.title; }
    void setTitle(const QString& title);
    const NavigationItem& navigationItem() const { return item_; }
    void setTitleView(View* view);
    void setLeftItems(std::vector<View*> items);
    void setRightItems(std::vector<View*> items);
    void setHidesBack(bool hides);
    bool hidesTabBarWhenPushed = false;
    virtual bool goesBack() { return true; } // the back button asks; false: the screen stays

    // Over other screens. One at a time: a second one is refused while the first is up, and waits
    // while the first is on its way out.
    bool present(ScreenRef screen, bool animated = true, std::function<void()> done = {});
    void dismiss(bool animated = true,
                 std::function<void()> done = {}); // what it presents, or itself
    Screen* presented() const { return presented_.get(); }
    Screen* presenting() const { return presenting_; }

    /// Shows one of its views over the whole window, turned a quarter to the left or the right, and
    /// puts it back. The view itself goes on as it is.
    enum class Turn { Upright, Left, Right };
    void showFullScreen(View* view, Turn turn, bool animated = true);
    void leaveFullScreen(bool animated = true);
    View* fullScreenView() const { return fullScreen_; }

protected:
    void setView(View* view); // owned by the screen

private:
    friend class NavigationStack;
    friend class TabScreen;
    friend class Window;
    void appear(bool animated);
    void didAppear(bool animated);
    void disappear(bool animated);
    void didDisappear(bool animated);
    virtual std::vector<Screen*> visibleChildren() const { return {}; }

    Owned<> view_;
    bool shown_ = false;
    NavigationItem item_;
    NavigationStack* navigation_ = nullptr;
    ScreenRef presented_;
    Screen* presenting_ = nullptr;
    View* fullScreen_ = nullptr;
};

/// The look of a navigation bar.
struct BarLook {
    QColor background = Qt::white;
    QColor titleColor = rgb(51, 51, 51);
    QFont titleFont = systemFont(18);
    QColor line = rgb(229, 229, 229);
    Image back;
};

/// A stack of screens below a navigation bar.
class NavigationStack : public Screen {
public:
    explicit NavigationStack(ScreenRef root);
    ~NavigationStack() override;

    const std::vector<ScreenRef>& screens() const { return screens_; }
    Screen* top() const { return screens_.back().get(); }
    Screen* root() const { return screens_.front().get(); }

    void push(ScreenRef screen, bool animated = true);
    void pop(bool animated = true);                   // never the root
    void popTo(Screen* screen, bool animated = true); // nothing when it isn't below the top
    void popToRoot(bool animated = true);
    void setScreens(std::vector<ScreenRef> screens, bool animated = false);

    void setBarHidden(bool hidden, bool animated = false);
    bool isBarHidden() const { return barHidden_; }
    void setBarLook(const BarLook& look);
    static BarLook& defaultLook();   // of the stacks made from now on
    void setEdgeSwipe(bool enabled); // swipe from the left edge to go back
    bool hasEdgeSwipe() const { return edgeSwipe_; }
    void tapBack(); // what the back button does

    void loadView() override;
    void viewDidLayout() override;

private:
    friend class Screen;
    friend class TabScreen;
    std::vector<Screen*> visibleChildren() const override { return {top()}; }
    void updateBar(bool animated);

    struct Private;
    std::unique_ptr<Private> private_;
    std::vector<ScreenRef> screens_;
    bool barHidden_ = false;
    bool edgeSwipe_ = true;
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
    void setColors(const QColor& normal, const QColor& selected);

    void loadView() override;
    void viewDidLayout() override;

private:
    friend class NavigationStack;
    std::vector<Screen*> visibleChildren() const override { return {selectedScreen()}; }

    std::vector<Tab> tabs_;
    int selected_ = 0;
    TabBar* bar_ = nullptr;
    QColor normalColor_ = rgb(153, 153, 153);
    QColor selectedColor_ = rgb(52, 149, 232);
};

} // namespace ui
