#pragma once

#include <functional>
#include <vector>

#include "platform/view/controls/Button.h"
#include "platform/view/screens/Screen.h"

namespace ui {

/// The row of pictures with titles at the bottom of the screen.
class TabBar : public View {
public:
    TabBar();

    void setTabs(const std::vector<TabScreen::Tab>& tabs);
    void select(int index);
    std::function<void(int index)> onSelect;

    void layoutSubviews() override;

private:
    class Item;
    std::vector<Item*> items_;
    View* line_;
};

} // namespace ui
