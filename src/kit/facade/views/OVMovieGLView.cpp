/*
 * Shows video frames only between the application's becoming active and its resigning; those that
 * arrive meanwhile are dropped, not kept for the return.
 */
#include "kit/facade/views/OVMovieGLView.h"

#include "platform/core/Device.h"

OVMovieGLView::OVMovieGLView(const QRectF& frame) : PictureSurface(frame) {
    setContentMode(ui::ContentMode::Stretch);
    auto& lifecycle = platform::Lifecycle::shared();
    lifecycle.willResignActive.connect(this, [this] { renderImage_ = false; });
    lifecycle.didBecomeActive.connect(this, [this] { renderImage_ = true; });
}

void OVMovieGLView::render(const OVVideoFrame& frame) {
    if (renderImage_) showPicture(frame);
}
