#pragma once

#include "api/course/LXCourseServiceData.h"
#include "platform/view/scroll/TableView.h"

class KSimpleProgressView;

/// One item of a course with its teacher and its state. The list gives it its height.
class LXCourseInfoCell : public ui::TableCell {
public:
    enum Type { Paper = 1, Live = 2, Recorded = 3 };
    enum State { NotBegun = 1, Open = 2, Over = 3 }; // of papers and of recorded lessons

    LXCourseInfoCell();

    void cellForList(const LXCourseService_list& item, int type, bool isBuy);
    void layoutSubviews() override;

private:
    ui::Label* title_;
    ui::Label* teacher_;
    ui::Label* hours_;
    ui::Label* state_;
    KSimpleProgressView* progress_;
    ui::View* line_;
};
