#pragma once

#include "account/zone/LXMyZoneTableView.h"
#include "app/LXViewController.h"

/// The fourth tab.
class LXMyZoneViewController : public LXViewController {
public:
    LXMyZoneViewController() { hidesNavigationBar = true; }

    void viewDidLoad() override;

private:
    void addData();

    LXMyZoneTableView* myZoneTableView_ = nullptr;
};
