#pragma once

#include "app/LXViewController.h"

class LXSettingTableView;

/// Notifications, the cache, help, and signing out.
class LXSettingViewController : public LXViewController {
public:
    void viewDidLoad() override;

private:
    void showRows(const QString& cacheSize);
    void measureCache(const std::function<void()>& first = {}); // after `first`, in the background
    void clearCache();
    void open(const ui::ScreenRef& screen, const QString& action);
    void askToSignOut();
    void signOut();

    LXSettingTableView* table_ = nullptr;
};
