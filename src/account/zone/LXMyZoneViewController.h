#pragma once

#include "account/zone/LXMyZoneTableView.h"
#include "app/LXViewController.h"

/// The fourth tab.
class LXMyZoneViewController : public LXViewController {
public:
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

private:
    void addData();
    void open(const ui::ScreenRef& screen);

    LXMyZoneTableView* myZoneTableView_ = nullptr;
};

inline constexpr auto uploadAvatarNotify = "UserDataCenterUploadAvatarNotify";
