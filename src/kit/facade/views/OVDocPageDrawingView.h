#pragma once

#include "kit/facade-base/DocPageView.h"

class OVDocAnnoDrawingView;

/// A page of a live class. What the teacher is doing just now lies in a layer of its own, so that
/// neither the page nor its lasting annotations are drawn again for it.
class OVDocPageDrawingView : public DocPageView {
public:
    explicit OVDocPageDrawingView(const QRectF& frame = {});

    void drawPage(std::shared_ptr<OVDocPage> page);   // from its beginning
    void redrawPage(std::shared_ptr<OVDocPage> page); // the one that is open stays at its step
    void drawAnno(std::shared_ptr<const OVAnnoBase> anno, std::shared_ptr<OVDocPage> onPage);
    void clearLastPageAndAnno();

    void layoutSubviews() override;

private:
    void showOnTop(std::shared_ptr<const OVAnnoBase> anno);
    void redrawAllAnnos();

    OVDocAnnoDrawingView* annoDrawingView_;
    std::weak_ptr<OVDocPage> openPage_; // the one that the player has open
};
