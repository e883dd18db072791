/*
 * Keeps one surface for video and another for desktop images, and makes each when its first
 * picture comes. A picture of one kind drops the surface of the other, so the two never show
 * together. Both are inserted at the bottom, which leaves the camera preview above them. Layout
 * then gives every surface its place according to the content mode.
 */
#include "kit/facade/views/OVVideoView.h"

#include <utility>

#include "kit/facade/video/OVCameraEngine.h"
#include "kit/facade/views/OVMovieGLView.h"

using ui::ContentMode;

namespace {

ContentMode placing(OVVideoViewContentMode mode) {
    if (mode == OVVideoViewContentMode::Stretch) return ContentMode::Stretch;
    return mode == OVVideoViewContentMode::RatioFit ? ContentMode::Fit : ContentMode::Fill;
}

template <class Part>
void drop(Part*& part) {
    // The member is cleared before the removal, so a layout that the removal causes no longer
    // meets the old surface.
    if (part) std::exchange(part, nullptr)->removeFromSuperview();
}

} // namespace

OVVideoView::OVVideoView(const QRectF& frame) : View(frame) { setBackgroundColor(Qt::black); }

void OVVideoView::setVideoViewContentMode(OVVideoViewContentMode mode) {
    mode_ = mode;
    setNeedsLayout();
}

void OVVideoView::renderVideoFrame(const OVVideoFrame& frame) {
    drop(movieASImageView_);
    if (!movieGLView_) insertSubview(movieGLView_ = new OVMovieGLView, 0);
    const QSize before = movieGLView_->pictureSize();
    movieGLView_->render(frame);
    // The frame of the video surface depends on the picture's shape, so layout is needed only when
    // the size changes, not for each frame.
    if (movieGLView_->pictureSize() != before) layoutSubviews();
}

void OVVideoView::renderAsVideoByImage(const QImage& image) {
    // A null image leaves the present picture, even a video, as it is.
    if (image.isNull()) return;
    drop(movieGLView_);
    if (!movieASImageView_) {
        insertSubview(movieASImageView_ = new ui::PictureSurface, 0);
        layoutSubviews();
    }
    movieASImageView_->showPicture(image);
}

void OVVideoView::clear() {
    drop(movieGLView_);
    drop(movieASImageView_);
}

void OVVideoView::setUpPreviewLayer() {
    // Setting up twice replaces the preview instead of stacking a second one.
    reMovePreviewLayer();
    setClips(true);
    auto* preview = previewLayer_ = add<ui::PictureSurface>(bounds());
    preview->setBackgroundColor(Qt::white);
    preview->setContentMode(ContentMode::Fill);
    // A session exists only while the camera runs, and each start makes a new one. The preview
    // therefore has to be set up after StartCaptureVideo, and again after a restart.
    if (const auto session = OVCameraEngine::shareInstance().mySession())
        session->onFrame =
            weakly(preview, [preview](const QImage& seen) { preview->showPicture(seen); });
}

void OVVideoView::reMovePreviewLayer() { drop(previewLayer_); }

void OVVideoView::layoutSubviews() {
    if (movieGLView_) {
        const QSizeF picture = movieGLView_->pictureSize();
        // Before the first picture there is no ratio to divide, and one as thin as 1x2000 (0.0005)
        // counts as shapeless; both take the whole view.
        const bool hasShape = !picture.isEmpty() && picture.width() / picture.height() >= 0.001;
        // The video surface stretches its picture over itself, so the mode is applied by shaping
        // its frame. The image surface below does the reverse: it fills the view and places the
        // picture within.
        movieGLView_->setFrame(hasShape ? ui::placeIn(bounds(), picture, placing(mode_))
                                        : bounds());
    }
    if (movieASImageView_) {
        const bool stretches = mode_ == OVVideoViewContentMode::Stretch;
        movieASImageView_->setContentMode(stretches ? ContentMode::Stretch : ContentMode::Fit);
        movieASImageView_->setFrame(bounds());
    }
    if (previewLayer_) previewLayer_->setFrame(bounds());
}
