#pragma once

#include "account/AccountLook.h"
#include "account/target/Choice.h"
#include "account/target/LXCompleteInfoTableView.h"
#include "app/LXViewController.h"

/// The exam target of a new student. It closes only when that is saved.
class LXCompleteInfoViewController : public LXViewController, public LXPickerViewDelegate {
public:
    LXCompleteInfoViewController();

    void viewDidLoad() override;
    void selectPickerWith(const LXPickerRow*, const LXPickerRow*, const QString& year) override;

private:
    void constructData();
    OnChoice storing(OnChoice store); // and coming back to this screen
    void pickTargetSchool(const QString& replacedName);
    void pickSubjects();
    QString missing() const; // what the student is told; null when all is there
    void studyButtonMethod();
    void saved();

    Choice localSchoolData_;
    Choice selectMajorData_;
    QList<Choice> selecetSchoolsArray_;
    QString examYear_;
    QString selectSubjectNameStr_;
    LXCompleteInfoTableView* myCompleteInfoTableView_ = nullptr;
};
