#pragma once

#include "account/target/LXNodeTableView.h"
#include "app/LXViewController.h"

/// All schools by province. Whoever hears of the pick pops back to itself.
class LXSchoolSelectViewController : public LXViewController {
public:
    LXSchoolSelectViewController(bool isFromLocalSchool, QStringList shcoolDic, OnChoice onEvent)
        : isFromLocalSchool_(isFromLocalSchool),
          shcoolDic_(std::move(shcoolDic)),
          onEvent_(std::move(onEvent)) {}

    void viewDidLoad() override;
    void load() override;

private:
    bool isFromLocalSchool_; // the undergraduate school, not a target
    QStringList shcoolDic_;  // the ids to tick
    OnChoice onEvent_;
    LXNodeTableView* list_ = nullptr;
};
