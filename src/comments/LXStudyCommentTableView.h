#pragma once

#include <vector>

#include "comments/LXStudyCommentCell.h"
#include "ui/LXRefreshTableView.h"

class LXStudyCommentTableViewDelegate {
public:
    virtual void selectExamCommentWith(int section, int row, CommentEvent type) = 0;

protected:
    ~LXStudyCommentTableViewDelegate() = default;
};

/// Comments with their replies, a section for each. It knows nothing of requests.
class LXStudyCommentTableView : public LXRefreshTableView,
                                public LXStudyCommentCellDelegate,
                                private ui::TableDataSource,
                                private ui::TableDelegate {
public:
    using Comment = LXCourseCommentFatherData;

    explicit LXStudyCommentTableView(const QRectF& frame = {}, Style style = Style::Grouped);

    // Set once, before the first comments.
    bool showAllComment = false;  // every reply, not two and a row that opens the others
    bool showContenImage = false; // answers to a question, with their pictures
    platform::Weak<LXStudyCommentTableViewDelegate> myDelegate;

    // A change is shown at once, and only its own texts are measured.
    void setSourceDataArray(const QList<Comment>& comments);
    void appendComments(const QList<Comment>& comments);
    void replaceComment(int section, const Comment& comment);
    const QList<Comment>& sourceDataArray() const { return sourceDataArray_; }

    void answerQuestionWith(int section, CommentEvent type) override;

private:
    struct Heights {
        double header;
        std::vector<double> rows;
    };
    Heights measure(const Comment& comment) const;

    int numberOfSections(TableView&) override { return int(heights_.size()); }
    int numberOfRows(TableView&, int section) override;
    ui::TableCell* cellForRow(TableView&, ui::IndexPath path) override;
    double heightForRow(TableView&, ui::IndexPath path) override;
    double heightForHeader(TableView&, int section) override;
    View* viewForHeader(TableView&, int section) override;
    View* viewForFooter(TableView&, int section) override;
    void didSelectRow(TableView&, ui::IndexPath path) override;

    QList<Comment> sourceDataArray_;
    QList<Heights> heights_; // one for each comment
};
