#pragma once

#include <functional>
#include <vector>

#include "platform/view/controls/Button.h"
#include "platform/view/screens/Screen.h"
#include "platform/view/text/Label.h"

namespace ui {

/// What the bar shows for one screen: back button or own items, title or own view, right items.
class BarContent : public View {
public:
    BarContent();

    void setTitle(const QString& title);
    void setTitleView(View* view);
    void setLeftItems(std::vector<View*> items);
    void setRightItems(std::vector<View*> items);
    void setHidesBack(bool hides);
    bool hidesBack() const { return hidesBack_; }

    void setCanGoBack(bool can, std::function<void()> back);
    void moveTitle(double way, double alpha); // everything fades, only the title moves

    void layoutSubviews() override;

private:
    void replace(std::vector<View*>& items, std::vector<View*> by);
    void updateBack();

    View* middle_; // holds the title; as large as the bar, so that a new title moves on with it
    Button* back_;
    Label* title_;
    View* titleView_ = nullptr;
    std::vector<View*> left_;
    std::vector<View*> right_;
    bool canGoBack_ = false;
    bool hidesBack_ = false;
};

/// The bar of a navigation stack, the status band included.
class NavigationBar : public View {
public:
    NavigationBar();

    // The screens own their contents.
    void put(BarContent* content);
    void keepOnly(const BarContent* content); // null: none

    void layoutSubviews() override;

private:
    View* room_; // below the status band
    View* line_;
};

} // namespace ui
