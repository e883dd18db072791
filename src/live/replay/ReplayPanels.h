#pragma once

#include "live/stage/StagePanel.h"
#include "platform/view/pictures/ImageView.h"

class OVVodDocSwfView;
class VodGLView;

/// The video of a replay, whole inside the panel.
class LXOVVideoReplayView : public StagePanel {
public:
    LXOVVideoReplayView();
    VodGLView* mVideoView() const { return mVideoView_; }

private:
    VodGLView* mVideoView_;
};

/// The pages of a replay: the player shows each in the view of its kind.
class LXOVDocReplayView : public StagePanel {
public:
    LXOVDocReplayView();
    OVVodDocSwfView* docSwfView() const { return docSwfView_; }
    ui::ImageView* docPictureView() const { return docPictureView_; }

    void layoutSubviews() override;

private:
    ui::ImageView* docPictureView_;
    OVVodDocSwfView* docSwfView_;
};
