#pragma once

#include "kit/facade/video/OVVideoFrame.h"
#include "platform/view/base/View.h"

class OVMovieGLView;
namespace ui {
class PictureSurface;
}

enum class OVVideoViewContentMode { Stretch, RatioFit, RatioFill };

/// Shows a user's video or a shared desktop on black, whichever came last.
class OVVideoView : public ui::View {
public:
    explicit OVVideoView(const QRectF& frame = {});

    /// Stretch at first. A video that fills reaches beyond the view; a desktop then only fits.
    void setVideoViewContentMode(OVVideoViewContentMode mode);
    OVVideoViewContentMode videoViewContentMode() const { return mode_; }

    void renderVideoFrame(const OVVideoFrame& frame);
    void renderAsVideoByImage(const QImage& image);
    void clear(); // until the next picture
    // What it shows; at most one of them is there.
    OVMovieGLView* movieGLView() const { return movieGLView_; }
    ui::PictureSurface* movieASImageView() const { return movieASImageView_; }

    /// What the own camera sees while it runs, over everything else.
    void setUpPreviewLayer();
    void reMovePreviewLayer();

    void layoutSubviews() override;

private:
    OVVideoViewContentMode mode_ = OVVideoViewContentMode::Stretch;
    OVMovieGLView* movieGLView_ = nullptr;
    ui::PictureSurface* movieASImageView_ = nullptr;
    ui::PictureSurface* previewLayer_ = nullptr;
};
