#pragma once

#include "app/LXViewController.h"

/// A teacher's portrait and what there is to say.
class LXTeacherIntroViewController : public LXViewController {
public:
    explicit LXTeacherIntroViewController(QString teacherID) : teacherID_(std::move(teacherID)) {}

    void viewDidLoad() override;

private:
    QString teacherID_;
};
