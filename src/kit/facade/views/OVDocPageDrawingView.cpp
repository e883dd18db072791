/*
 * Divides annotations between the page view and a layer above it. Pointers and unfinished strokes
 * go to the layer; an ended stroke leaves it and the page's annotations are redrawn, as they are
 * for other kinds. The page that was opened is remembered apart from the page that is set, so that
 * a redraw can tell whether it must open the page first.
 */
#include "kit/facade/views/OVDocPageDrawingView.h"

#include "kit/facade/views/OVDocAnnoDrawingView.h"

OVDocPageDrawingView::OVDocPageDrawingView(const QRectF& frame)
    : DocPageView(frame), annoDrawingView_(add<OVDocAnnoDrawingView>(bounds())) {}

void OVDocPageDrawingView::drawPage(std::shared_ptr<OVDocPage> page) {
    setDocPage(std::move(page));
    // A page that failed to open isn't remembered, so the next redrawPage() tries to open it
    // again.
    openPage_ = openDocPage() ? docPage() : nullptr;
    redrawAllAnnos();
}

void OVDocPageDrawingView::redrawPage(std::shared_ptr<OVDocPage> page) {
    // An unopened page, or null, takes the full way through drawPage().
    if (!page || page != openPage_.lock()) return drawPage(std::move(page));
    redrawAllAnnos();
}

void OVDocPageDrawingView::drawAnno(std::shared_ptr<const OVAnnoBase> anno,
                                    std::shared_ptr<OVDocPage> onPage) {
    // This sets the page without opening it; openPage_ stays as it was, and a later redrawPage()
    // of the new page opens it.
    if (onPage != docPage()) setDocPage(std::move(onPage));
    if (!anno) return;
    const auto* stroke = anno->as<OVAnnoFreePenEx>();
    if (!stroke && !anno->as<OVAnnoPoint>()) return redrawAnnos();
    const bool isFinished = stroke && stroke->stepType == OVAnnoFreePenEx::End;
    // The end was read from the stroke above, before anno is moved away here.
    showOnTop(isFinished ? nullptr : std::move(anno));
    if (isFinished) redrawAnnos();
}

void OVDocPageDrawingView::clearLastPageAndAnno() {
    // The page object is shared, so its other holders lose the annotations too.
    if (docPage()) docPage()->annos.clear();
    drawPage(nullptr);
}

void OVDocPageDrawingView::layoutSubviews() {
    DocPageView::layoutSubviews();
    annoDrawingView_->setFrame(bounds());
    annoDrawingView_->setPageToView(pageToView());
}

void OVDocPageDrawingView::showOnTop(std::shared_ptr<const OVAnnoBase> anno) {
    // A stroke that is replaced before its end stays on the page, as far as it was drawn.
    const auto& before = annoDrawingView_->anno();
    if (before && before != anno && before->as<OVAnnoFreePen>()) redrawAnnos();
    annoDrawingView_->setPageToView(pageToView());
    annoDrawingView_->drawSomeSpecialAnnos(std::move(anno));
}

void OVDocPageDrawingView::redrawAllAnnos() {
    redrawAnnos();
    const auto& onTop = annoDrawingView_->anno();
    // The layer keeps its annotation only while the page holds the very same object under that ID;
    // a removed or replaced one goes.
    if (onTop && !(docPage() && docPage()->annos.find(onTop->annoID) == onTop)) showOnTop(nullptr);
}
