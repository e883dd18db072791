#pragma once

#include "api/course/LXCourseDetailCommand.h"
#include "platform/view/scroll/TableView.h"

class JointPriceLine;

/// A joint offer in a list of them.
class LXActivityCell : public ui::TableCell {
public:
    LXActivityCell();

    void cellForGoodsActivity(const LXActivityDetail& offer);
    void layoutSubviews() override;

private:
    ui::Label* title_;
    JointPriceLine* prices_;
};
