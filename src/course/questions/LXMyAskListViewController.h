/*
 * Declares a controller that feeds its own table from a paged list of questions. The table's rows
 * are counted by the measured heights, while their contents come from questions_, so the two must
 * stay in step. The paged list exists only once viewDidLoad() has made the table.
 */
#pragma once

#include "api/course/LXAskListCommand.h"
#include "app/PagedList.h"
#include "app/routes/CourseRoutes.h"

/// The questions that the student has asked the teachers, by subject.
class LXMyAskListViewController : public LXViewController,
                                  private ui::TableDataSource,
                                  private ui::TableDelegate {
public:
    explicit LXMyAskListViewController(const routes::MyQuestions& route)
        : selectSid_(route.selectSid) {}

    void viewDidLoad() override;
    // Dereferences questions_, so it may run only after viewDidLoad().
    void load() override { questions_->refresh(); }

private:
    void addList();
    void addAskButton();
    void takeSubjects(const QList<LXCourseSubjectData>& subjects);
    void scrollToIndex(int tab);
    void showRows(int firstNew);
    void ask();

    // Counts heights rather than questions, so the table can't ask for a row that showRows()
    // hasn't measured yet.
    int numberOfRows(ui::TableView&, int) override { return int(heights_.size()); }
    double heightForRow(ui::TableView&, ui::IndexPath path) override { return heights_[path.row]; }
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override;
    void didSelectRow(ui::TableView& table, ui::IndexPath path) override;

    QString selectSid_;                   // null: the request names none
    QList<LXCourseSubjectData> subjects_; // where the student may ask
    LXRefreshTableView* myAskTableView_ = nullptr;
    LXAskListCommand command_;
    std::optional<PagedList<LXCourseAskData, LXAskListCommand_output>> questions_;
    // One for each row, in the order of questions_->rows.
    QList<double> heights_;
};
