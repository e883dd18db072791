#pragma once

#include "platform/core/Clock.h"
#include "platform/view/pictures/ImageView.h"

/// Plays the launch animation in a screen of its own, then hands over.
class LXLaunchAnimationManager : public platform::Living {
public:
    void start(std::function<void()> done);

private:
    void showLogo();

    ui::ImageView* animation_ = nullptr;
    std::function<void()> done_;
};
