#pragma once

#include "platform/view/pictures/ImageView.h"

/// A thin bar whose left part is filled. Whoever makes it colours both parts.
class KSimpleProgressView : public ui::View {
public:
    explicit KSimpleProgressView(const QRectF& frame = {});

    void setValue(double value); // 0 to 1
    double value() const { return value_; }
    ui::ImageView* leftImageView() const { return leftImageView_; } // what is done
    ui::ImageView* rightImageView() const { return rightImageView_; }

    void layoutSubviews() override;

private:
    double value_ = 0;
    ui::ImageView* rightImageView_;
    ui::ImageView* leftImageView_;
};
