#pragma once

#include <vector>

#include "account/target/Choice.h"
#include "api/client/UserDataCenter.h"
#include "app/LXViewController.h"

/// A panel over the profile in which the target schools are added, deleted and dragged into order.
/// It removes itself.
class LXSchoolsView : public ui::View {
public:
    using Finish = std::function<void(const QList<Choice>& schools)>;
    LXSchoolsView(const QRectF& frame, LXViewController* myViewController,
                  const UserDataCenter& user, Finish selectSchoolsWith);

    void touchBegan(const ui::Touch& touch) override;
    void touchMoved(const ui::Touch& touch) override;
    void touchEnded(const ui::Touch& touch) override;
    void touchCancelled() override;
    bool takesDrags() const override { return true; }

private:
    void addTopBar();
    void addAddTile();
    void addTile(const Choice& school);
    void placeTiles();
    int columnAt(double x) const;
    void addSchoolTap();
    void removeSchoolView(ui::View* tile);
    void hide();

    struct Tile {
        Choice school;
        ui::View* view;
        ui::View* deleteButton;
    };
    QList<Choice> schools() const;

    LXViewController* myViewController_; // holds this view
    Finish selectSchoolsWith_;
    std::vector<Tile> schoolAry_;
    ui::View* frameBgView_;
    ui::View* addSchoolBgView_ = nullptr;
    int dragged_ = -1; // the column
    double grip_ = 0;  // from the dragged tile's edge to the finger
};
