#pragma once

#include "app/routes/CourseRoutes.h"
#include "course/LXStudyToolBarView.h"
#include "course/detail/DetailEvent.h"

class LXStudyDetaileTableView;
struct LXConflictData;

/// One goods of the shop: the way to buy it, and for a buyer the way into its lessons.
class LXStudyDetailViewController : public LXViewController {
public:
    explicit LXStudyDetailViewController(const routes::CourseDetail& route)
        : goodsID_(route.goodsID) {}

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void load() override;

private:
    void handle(const detail::LoadEnded&);
    void handle(const detail::LoadData& event);
    void handle(const detail::HideTab&) { showBar(false); }
    void handle(const detail::IsJoint& event);
    void handle(const detail::TeacherIntro& event);
    void handle(const detail::EnterCourse& event);
    void handle(const detail::Activity& event);
    void handle(const detail::TryList&);
    void handle(const detail::Url& event);
    void showBar(bool shown);

    void enterLessons(const LXCourseService_list& item);
    void enterPaper(const LXCourseService_list& item);
    void checkSubject();
    void subjectsChosen(const QString& ids);

    void selectIndexState(LXStudyToolBarView::Tag tag);
    void enrol();
    void addToCart();
    void offerToReplace(const QList<LXConflictData>& similar);
    void replaceInCart();

    QString goodsID_;
    std::optional<LXCourseDetailData> courseIntro_; // of the last successful load
    LXStudyDetaileTableView* detaileTableView_ = nullptr;
    LXStudyToolBarView* toolBarView_ = nullptr;
    QPointer<ui::View> replaceView_;
    QPointer<ui::View> subjectAlert_;
    bool isjoint_ = false;  // sold only in joint offers
    bool badgeAdd_ = false; // the badge has been raised during this appearance
};
