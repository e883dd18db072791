/*
 * Declares the screen of a joint offer, which is opened with the offer's number and fetches the
 * rest itself.
 */
#pragma once

#include "api/course/LXActivityDetailCommand.h"
#include "app/routes/CourseRoutes.h"
#include "course/LXStudyToolBarView.h"

class LXActivityTableView;

/// A joint offer, which is ordered as a whole.
class LXActivityDetailViewController : public LXViewController {
public:
    explicit LXActivityDetailViewController(const routes::JointOffer& route)
        : activityID_(route.activityID) {}

    void viewDidLoad() override;
    void load() override;

private:
    void show(const LXActivityDetailData& offer);
    void barTapped(LXStudyToolBarView::Tag tag);
    void enrol();

    QString activityID_;
    // Empty until the first answer with details. The tool bar stays hidden as long, and its
    // handlers depend on that when they read the offer.
    std::optional<LXActivityDetailData> activityData_;
    LXStudyToolBarView* toolBarView_ = nullptr;
    LXActivityTableView* table_ = nullptr;
};
