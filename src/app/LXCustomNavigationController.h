#pragma once

#include "platform/view/screens/Screen.h"

/// The navigation stack of one tab, with the tab's icon and title.
class LXCustomNavigationController : public ui::NavigationStack {
public:
    LXCustomNavigationController(ui::ScreenRef root, const QString& iconImageName,
                                 const QString& iconTitle)
        : NavigationStack(std::move(root)), iconImageName(iconImageName), iconTitle(iconTitle) {}

    const QString iconImageName; // its selected picture has "-selected" behind the name
    const QString iconTitle;
};
