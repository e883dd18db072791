/*
 * Declares the page of one teacher, whose id is given when it is made and used for each load.
 */
#pragma once

#include "app/LXViewController.h"
#include "platform/view/scroll/ScrollView.h"
#include "platform/view/text/Label.h"

class LXTeacherHeaderView;

/// A teacher's portrait and what there is to say.
class LXTeacherIntroViewController : public LXViewController {
public:
    explicit LXTeacherIntroViewController(QString teacherID) : teacherID_(std::move(teacherID)) {}

    void viewDidLoad() override;
    void load() override;

private:
    QString teacherID_;
    // Set by viewDidLoad, which has to run before an answer to load writes through them.
    ui::ScrollView* page_ = nullptr;
    LXTeacherHeaderView* header_ = nullptr;
    ui::Label* intro_ = nullptr;
};
