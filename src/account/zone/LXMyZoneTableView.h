#pragma once

#include "account/RowTable.h"

class LXMyZoneTableViewCell : public ui::TableCell {
public:
    struct Row {
        QString title;
        QString image;
        std::function<void()> open;
        static constexpr double height = 50;
    };
    LXMyZoneTableViewCell();
    void cellForDic(const Row& row);

private:
    ui::ImageView* iconImageView_;
    ui::Label* titleLabel_;
};

class LXMyZoneHeaderView;
class LXStretchView;

/// The menu of the fourth tab, below the student's picture, which grows when the list is pulled.
class LXMyZoneTableView : public RowTable<LXMyZoneTableViewCell> {
public:
    explicit LXMyZoneTableView(const QRectF& frame);

    std::function<void()> onSettings;
    std::function<void()> onProfile;
    void updateMyzoneHeaderView(); // from the user's record

private:
    using TableView::didScroll;
    void didScroll(TableView&) override;

    LXStretchView* stretchView_;
    LXMyZoneHeaderView* headerView_;
};
