#pragma once

#include "platform/view/base/View.h"
#include "platform/view/pictures/PictureSurface.h"

/// Shows the video of a replay, stretched over the view unless its surface is told otherwise.
class VodGLView : public ui::View {
public:
    explicit VodGLView(const QRectF& frame = {});

    void renderAsVideoByImage(const QImage& image); // a null one leaves the last
    ui::PictureSurface* movieASImageView() const { return movieASImageView_; }
    QSizeF adjustMovieGLView(double ratio) const;

    void layoutSubviews() override { movieASImageView_->setFrame(bounds()); }

private:
    ui::PictureSurface* movieASImageView_;
};

/// The largest size of that width-to-height ratio in the room; all of it for a ratio below 0.001.
QSizeF fittedSize(const QSizeF& room, double ratio);
