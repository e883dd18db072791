#pragma once

#include "api/practice/LXExamEnglishListCommand.h"
#include "app/routes/PracticeRoutes.h"
#include "practice/lists/PracticeList.h"

/// The special topics of a subject; the service makes a sheet for the chosen one.
class LXEnglishExamListViewController
    : public PracticeList<LXExamEnglishListData, LXExamEnglishListCommand_output> {
public:
    explicit LXEnglishExamListViewController(const routes::SpecialTopics& route)
        : sid_(route.sid) {}

    void viewDidLoad() override;

private:
    PracticeCell::Content contentOf(const LXExamEnglishListData& topic) override;
    void select(const LXExamEnglishListData& topic, int index) override;

    QString sid_;
};
