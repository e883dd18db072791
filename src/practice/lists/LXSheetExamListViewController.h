#pragma once

#include <QSet>

#include "api/practice/LXExamListCommand.h"
#include "app/routes/PracticeRoutes.h"
#include "practice/lists/PracticeList.h"

/// A node that is shown, with the ids by which the service knows its questions.
struct TreeRow {
    CLTreeViewNode node;
    QString bid;
    QString cid;
    QString nid;

    QString key() const { return bid + '/' + cid + '/' + nid; }
};

/// Books, chapters and sections: of all questions, of the wrong ones or of the favourites.
class LXSheetExamListViewController : public PracticeList<TreeRow, LXExamListCommand_output> {
public:
    explicit LXSheetExamListViewController(routes::QuestionTree route) : route_(std::move(route)) {}

    void viewDidLoad() override;

private:
    PracticeCell::Content contentOf(const TreeRow& row) override;
    void select(const TreeRow& row, int index) override;
    QList<TreeRow> rowsOf(const QList<CLTreeViewNode>& nodes,
                          const QString& parentsParent = {}) const;
    void open(const TreeRow& row);

    routes::QuestionTree route_;
    QList<CLTreeViewNode> books_;
    QSet<QString> expanded_; // by key, so that a refresh leaves them open
};
