#pragma once

#include "platform/view/controls/Button.h"
#include "platform/view/pictures/ImageView.h"

/// One page of the introduction; the last one has a button.
class launchView : public ui::View {
public:
    static constexpr int pages = 4;

    launchView(const QRectF& frame, int page);
    ui::Button* button = nullptr;

private:
    void layoutSubviews() override;

    ui::ImageView* picture_;
    ui::ImageView* title_;
};
