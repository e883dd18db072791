#pragma once

#include <vector>

#include "platform/view/pictures/ImageView.h"
#include "platform/view/scroll/Refresh.h"

/// An arrow that turns with the pull, and pictures that play while the list refreshes.
class LXRefreshHeader : public ui::RefreshHeader {
public:
    LXRefreshHeader();

    /// Played in a loop of that many seconds; a single one stands still.
    void setImages(std::vector<ui::Image> images, double duration);

    const ui::ImageView* arrowView() const { return arrowView_; }
    const ui::ImageView* gifView() const { return gifView_; }

    void layoutSubviews() override;

protected:
    void pulled(double fraction) override;
    void stateChanged(State from) override;

private:
    ui::ImageView* arrowView_;
    ui::ImageView* gifView_;
    bool closesAfterRefresh_ = false; // the arrow stays upright meanwhile
};
