/*
 * Carries the parent id, the ids to tick and the callback from the category step to the list. The
 * list pointer is null until viewDidLoad, so load must follow it.
 */
#pragma once

#include "account/target/LXNodeTableView.h"
#include "app/LXViewController.h"

/// The majors of one category.
class LXSelectMajorViewController : public LXViewController {
public:
    LXSelectMajorViewController(QString pid, QStringList majorDic, OnChoice onEvent)
        : pid_(std::move(pid)), majorDic_(std::move(majorDic)), onEvent_(std::move(onEvent)) {}

    void viewDidLoad() override;
    void load() override;

private:
    QString pid_;
    QStringList majorDic_; // the ids to tick
    OnChoice onEvent_;
    LXNodeTableView* tree_ = nullptr;
};
