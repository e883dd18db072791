#pragma once

#include <functional>
#include <vector>

#include "api/course/LXCourseCommentData.h"
#include "practice/PracticeLook.h"
#include "practice/sheet/Sheet.h"

/// One page of a sheet: a section's introduction, or a sub-question with its options and, once the
/// sheet is done, its analysis.
class QuestionPage : public plain::Form {
public:
    struct Actions {
        std::function<void(int option)> pick;
        std::function<void(const QString& url)> openLink;
        std::function<void()> playVideo;
        std::function<void()> loadMoreComment;
        std::function<void()> reportError;
    };
    QuestionPage(const QRectF& frame, const Sheet& sheet, int page, Actions actions);

    /// Scrolls to a place in the text that the questions of a group share, at most to its end.
    void showText(double place);
    void showPicks(const LXAnswerSectionData& question);
    void loadComments(); // when the student comes to the page, also from its comments

private:
    void addIntroduction(const LXSingleTestData& section);
    void addQuestion(const LXSingleTestData& group, const LXAnswerSectionData& question);
    void addOption(const LXAnswerData& option, bool isRound);
    void addAnalysis(const LXAnswerSectionData& question);
    void addComments(const QList<LXCourseCommentFatherData>& comments);
    void addContent(const QVariantList& content, double fontSize = 16);

    Actions actions_;
    bool isAnswering_;
    QString commentsOf_; // the id of their question
    Form* comments_ = nullptr;
    double textEnd_ = 0;
    std::vector<ui::Label*> letters_;
};
