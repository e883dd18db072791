#pragma once

#include "kit/facade/documents/OVDocDisplay.h"
#include "platform/view/scroll/ScrollView.h"

class OVDocPageDrawingView;

/// Shows the pages of a live class, once the broadcast manager has it as its document view. Every
/// new page, and every new size, shows the page whole again.
class OVDocView : public ui::ScrollView, public OVDocDisplay {
public:
    explicit OVDocView(const QRectF& frame = {});

    void setZoomEnabled(bool enabled); // up to four times, with scrolling; off at first
    bool zoomEnabled() const { return zoomEnabled_; }
    void setFullMode(bool full); // the page is stretched over the view, not fitted into it
    void setGlkBackgroundColor(int red, int green, int blue); // around the page; white at first
    void reSetDocView();

    void drawPage(std::shared_ptr<OVDocPage> page, int step, quint32 docID) override;
    void drawPage(std::shared_ptr<OVDocPage> page, quint32 docID) override;
    void goToAnimationStep(int step) override;
    void drawAnno(std::shared_ptr<const OVAnnoBase> anno,
                  std::shared_ptr<OVDocPage> onPage) override;
    void clearPageAndAnno() override;

    void docViewReOpenFile();
    void docViewFreeRender(); // no page is drawn until docViewInitRender()
    void docViewInitRender();
    int docViewGetCurrentDocAnnoStepCount() const;

    void layoutSubviews() override;

private:
    OVDocPageDrawingView* pageDrawingView_;
    QSizeF laidOutFor_;
    bool zoomEnabled_ = false;
};
