#pragma once

#include <optional>

#include "api/practice/LXExerciseHomeCommand.h"
#include "app/LXViewController.h"
#include "app/PagedList.h"

/// The second tab: a page for each subject, with the student's figures and the ways to practise.
class LXExerciseViewController : public LXViewController {
public:
    LXExerciseViewController() { setTitle("练习"); }

    void viewDidLoad() override;
    void load() override { subjects_->refresh(); }

private:
    void showSubjects();
    void showSubject(int index);
    double addFigures(ui::View* page, const LXExerciseHomeData& subject);
    double addLargeEntries(ui::View* page, const QList<LXExerciseModuleData>& entries, double top);
    double addEntries(ui::View* page, const QList<LXExerciseModuleData>& entries, double top);
    ui::Control* addEntry(ui::View* page, const QRectF& frame, const QString& url);

    ui::ScrollView* tabs_ = nullptr;
    LXRefreshTableView* table_ = nullptr; // without rows: the page is its header
    std::optional<PagedList<LXExerciseHomeData, LXExerciseHomeCommand_output>> subjects_;
    QString sid_; // the subject that is shown
};
