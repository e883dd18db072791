/*
 * Lets the student change exam subjects and tells the opener the result through the route's
 * onBack.
 */
#pragma once

#include "account/AccountLook.h"
#include "account/target/LXChangeSubjectTableView.h"
#include "app/routes/AccountRoutes.h"

/// The subjects of the student's exam.
class LXChangeSubjectViewController : public LXViewController {
public:
    explicit LXChangeSubjectViewController(routes::ChangeSubject route)
        : route_(std::move(route)) {}

    void viewDidLoad() override;
    void load() override;
    bool goesBack() override;

private:
    void saveSubjectMethod();
    QString getSelectSubjectNameStr() const;

    routes::ChangeSubject route_;
    LXChangeSubjectTableView* subjectTableView_ = nullptr;
    // Set once a save has succeeded; it blocks another save and the empty report in goesBack.
    bool isSaved_ = false;
};
