#pragma once

#include "account/RowTable.h"
#include "platform/view/controls/Button.h"

class LXCompleteInfoTableViewCell : public ui::TableCell {
public:
    struct Row {
        QString title;
        QString info;
        std::function<void()> open;
        std::function<void()> remove{}; // of a target school
        static constexpr double height = 48;
    };
    LXCompleteInfoTableViewCell();

    void cellForDic(const Row& row);
    void layoutSubviews() override;

private:
    ui::Button* deleteButton_;
    ui::Label* titleLabel_;
    ui::Label* infoLabel_;
};

/// The entries of the exam target, with a footer that adds a target school.
class LXCompleteInfoTableView : public RowTable<LXCompleteInfoTableViewCell> {
public:
    explicit LXCompleteInfoTableView(const QRectF& frame);

    std::function<void()> addSchools;

private:
    double heightForFooter(TableView&, int section) override;
    ui::View* viewForFooter(TableView& table, int section) override;
    bool offersSchool(int section) const;
};
