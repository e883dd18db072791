#pragma once

#include "api/course/LXAskListCommand.h"
#include "platform/view/scroll/TableView.h"

/// A question with its subject, its date and whether it is solved.
class LXMyAskTableViewCell : public ui::TableCell {
public:
    LXMyAskTableViewCell();

    static double getRowHeightWith(const LXCourseAskData& question);
    void updateWith(const LXCourseAskData& question, int row);
    void layoutSubviews() override;

private:
    ui::View* line_;
    ui::Label* title_;
    ui::Label* subject_;
    ui::Label* date_;
    ui::Label* state_;
};
