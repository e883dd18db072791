/*
 * Turns each navigation stack into a tab with its title and two pictures, the second found by
 * adding "-selected" to the icon's name.
 */
#include "app/LXTabbarController.h"

void LXTabbarController::setViewControllers(
    const std::vector<std::shared_ptr<LXCustomNavigationController>>& stacks) {
    std::vector<Tab> tabs;
    tabs.reserve(stacks.size());
    for (const auto& stack : stacks) {
        tabs.push_back({stack, stack->iconTitle, ui::Image::named(stack->iconImageName),
                        ui::Image::named(stack->iconImageName + "-selected")});
    }
    setTabs(std::move(tabs));
}
