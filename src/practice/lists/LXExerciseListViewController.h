/*
 * Declares a list screen whose route picks the kind of papers: one number decides the title, is
 * sent with each request as text and tells whether the rules for mock exams apply. PracticeList
 * calls contentOf to fill a row and select when it is tapped.
 */
#pragma once

#include "api/practice/LXExerciseListCommand.h"
#include "app/routes/PracticeRoutes.h"
#include "practice/lists/PracticeList.h"

/// The daily papers, past papers or mock exams of a subject.
class LXExerciseListViewController
    : public PracticeList<LXExerciseData, LXExerciseListCommand_output> {
public:
    explicit LXExerciseListViewController(routes::PaperList route) : route_(std::move(route)) {}

    void viewDidLoad() override;

private:
    PracticeCell::Content contentOf(const LXExerciseData& paper) override;
    void select(const LXExerciseData& paper, int index) override;
    QString type() const { return QString::number(route_.myExerciseListType); }
    bool isMock() const { return route_.myExerciseListType == routes::PaperList::MockExams; }
    void open(const LXExerciseData& paper);
    void reloadRow(const QString& sheetID);
    bool replaceRow(int place, const LXExerciseListCommand_output& output);

    routes::PaperList route_;
    LXExerciseListCommand command_;
};
