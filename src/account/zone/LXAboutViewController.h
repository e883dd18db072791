#pragma once

#include "app/LXViewController.h"

/// The application's mark, name and version.
class LXAboutViewController : public LXViewController {
public:
    void viewDidLoad() override;
};
