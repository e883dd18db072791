/*
 * Declares the list of practice records of one subject, of whose route only the sid is kept. The
 * base class creates its list in showList, so viewDidLoad has to run before load.
 */
#pragma once

#include "api/practice/LXExerciseRecordListCommand.h"
#include "app/routes/PracticeRoutes.h"
#include "practice/lists/PracticeList.h"

/// The sheets of a subject that the student has worked on.
class LXExerciseRecordListViewController
    : public PracticeList<LXExerciseRecordData, LXExerciseRecordListCommand_output> {
public:
    explicit LXExerciseRecordListViewController(const routes::PracticeRecords& route)
        : sid_(route.sid) {}

    void viewDidLoad() override;

private:
    PracticeCell::Content contentOf(const LXExerciseRecordData& record) override;
    void select(const LXExerciseRecordData& record, int index) override;

    QString sid_;
    LXExerciseRecordListCommand command_;
};
