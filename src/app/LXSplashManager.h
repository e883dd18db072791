#pragma once

#include <QString>
#include <functional>

#include "api/misc/LXStartupCommand.h"
#include "platform/core/Clock.h"
#include "platform/view/pictures/ImageView.h"

/// The advertisement between the launch animation and the main screen. Ends exactly once: by its
/// time or the time-out, by a tap (then with the advertisement's link) or by the skip button.
class LXSplashManager : public platform::Living {
public:
    void start(std::function<void(const QString& link)> done);

private:
    void buildViews();
    void refreshAdvData(const LXStartupCommand_output* output, bool failed);
    void showAdv();
    void advTapMethod();
    void skipButtonMethod();
    void enterMainLogic(const QString& link = {});

    std::function<void(const QString&)> done_;
    LXAdvObject adv_;
    ui::ImageView* picture_ = nullptr;
    platform::Timer display_;
    platform::Timer timeout_;
};
