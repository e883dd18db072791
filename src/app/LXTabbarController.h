#pragma once

#include <memory>
#include <vector>

#include "app/LXCustomNavigationController.h"

/// The main screen: the tabs with their titles and two-state icons.
class LXTabbarController : public ui::TabScreen {
public:
    void setViewControllers(
        const std::vector<std::shared_ptr<LXCustomNavigationController>>& stacks);
};
