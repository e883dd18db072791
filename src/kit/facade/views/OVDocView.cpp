/*
 * Puts one page drawing view into a scroll view and passes pages, steps and annotations on to it.
 * What this class adds is the handling of zoom: the scale, the page's frame, the content size and
 * the offset are put back together by reSetDocView(). That happens for a page drawn from its
 * beginning, a change of full mode and a new size of the view.
 */
#include "kit/facade/views/OVDocView.h"

#include "kit/facade/views/OVDocPageDrawingView.h"

OVDocView::OVDocView(const QRectF& frame)
    : ScrollView(frame),
      pageDrawingView_(add<OVDocPageDrawingView>(bounds())),
      laidOutFor_(size()) {
    setContentSize(size());
    setScrollable(false);
}

void OVDocView::setZoomEnabled(bool enabled) {
    zoomEnabled_ = enabled;
    setScrollable(enabled);
    // Without zoom the page can't be moved either, so it has to be whole.
    setZoomRange(1, enabled ? 4 : 1, pageDrawingView_);
    // A page that was enlarged when zoom is switched off would otherwise stay so, with no way to
    // move it.
    if (!enabled) setZoomScale(1);
}

void OVDocView::setFullMode(bool full) {
    pageDrawingView_->setFullMode(full);
    pageDrawingView_->setNeedsLayout();
    reSetDocView();
}

void OVDocView::setGlkBackgroundColor(int red, int green, int blue) {
    pageDrawingView_->setGlkBackColor(red, green, blue);
}

void OVDocView::reSetDocView() {
    // The scale goes back first, so that the frame and the content size are then set for an
    // unzoomed page.
    setZoomScale(1);
    pageDrawingView_->setFrame(bounds());
    setContentSize(bounds().size());
    setOffset({});
}

void OVDocView::drawPage(std::shared_ptr<OVDocPage> page, int step, quint32) {
    reSetDocView();
    pageDrawingView_->drawPage(std::move(page));
    // The step belongs to the page opened just before, so it can't be set earlier.
    goToAnimationStep(step);
}

// Keeps the animation step when the page is already open, unlike the overload with a step.
void OVDocView::drawPage(std::shared_ptr<OVDocPage> page, quint32) {
    if (zoomScale() != 1) zoomToRect(pageDrawingView_->bounds());
    pageDrawingView_->redrawPage(std::move(page));
}

void OVDocView::goToAnimationStep(int step) { pageDrawingView_->goToAnimationStep(step); }

void OVDocView::drawAnno(std::shared_ptr<const OVAnnoBase> anno,
                         std::shared_ptr<OVDocPage> onPage) {
    pageDrawingView_->drawAnno(std::move(anno), std::move(onPage));
}

void OVDocView::clearPageAndAnno() { pageDrawingView_->clearLastPageAndAnno(); }

void OVDocView::docViewReOpenFile() { pageDrawingView_->player().ReOpenFile(); }

void OVDocView::docViewFreeRender() { pageDrawingView_->player().FreeRender(); }

void OVDocView::docViewInitRender() { pageDrawingView_->player().InitRender(); }

int OVDocView::docViewGetCurrentDocAnnoStepCount() const {
    return pageDrawingView_->player().GetAnimationCount();
}

void OVDocView::layoutSubviews() {
    ScrollView::layoutSubviews();
    // Layout also runs while the size stays the same. Without this test such a pass would undo the
    // user's zoom and scrolling.
    if (laidOutFor_ == bounds().size()) return;
    // Noted before the reset, so that a layout caused by the reset finds nothing to do.
    laidOutFor_ = bounds().size();
    reSetDocView();
}
