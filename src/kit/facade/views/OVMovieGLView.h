#pragma once

#include "kit/facade/video/OVVideoFrame.h"
#include "platform/view/pictures/PictureSurface.h"

/// Draws the frames of a video over all of its bounds, except while the application isn't active.
class OVMovieGLView : public ui::PictureSurface {
public:
    explicit OVMovieGLView(const QRectF& frame = {});

    void render(const OVVideoFrame& frame); // one whose planes are too short leaves the last

private:
    bool renderImage_ = true;
};
