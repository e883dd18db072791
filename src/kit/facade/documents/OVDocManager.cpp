/*
 * Keeps the opened documents by id and decides whether the current page is drawn anew, added to or
 * left alone. Changes are stored first and reach the view only if they concern the current page.
 * After a repeated join, keepsPicture_ holds back redraws for new data until redrawPage runs or no
 * document is left. The one timer serves both the delayed redraw and the clearing of a view
 * without documents.
 */
#include "kit/facade/documents/OVDocManager.h"

#include <utility>

#include "kit/facade/FacadeLog.h"
#include "platform/core/Device.h"
#include "platform/core/Text.h"

using namespace std::chrono_literals;
using platform::format;

namespace {

/// Adds the points of a further step to the stroke that has begun. None when it hasn't.
std::shared_ptr<OVAnnoBase> grow(const OVDocPage& page, const OVAnnoFreePenEx& step) {
    // The stored stroke itself grows, so whoever shares the page sees it. With 5 points kept and 3
    // arriving, the caller gets all 8 to draw. An unknown id, or one of another kind of
    // annotation, gives null.
    const auto stroke = std::dynamic_pointer_cast<OVAnnoFreePenEx>(page.annos.find(step.annoID));
    if (!stroke) return nullptr;
    stroke->points += step.points;
    stroke->stepType = step.stepType;
    return stroke;
}

} // namespace

void OVDocManager::docJoinConfirm(bool ready) {
    if (!ready) return;
    hasJoined_ = true;
    // Has to be read before the map is emptied. At the first join it is empty and nothing is held
    // back; the "or" keeps the flag if another join comes before the redraw.
    keepsPicture_ |= !documents_.empty();
    documents_.clear();
    // All may have been closed meanwhile. A new server knows them only when their owners are back.
    redrawTimer_.once(10s, [this] { clearWithoutDocuments(); });
}

void OVDocManager::docOpened(const std::shared_ptr<OVDocument>& document) {
    facadeLog();
    if (!hasJoined_) return;
    documents_[document->docID] = document;
    // The page id and step stay as they were, so after a rejoin pageReady can still match the page
    // shown before.
    if (documents_.size() == 1) currentDocID_ = document->docID;
}

void OVDocManager::docClosed(quint32 docID) {
    facadeLog(QString::number(docID));
    documents_.erase(docID);
    clearWithoutDocuments();
}

void OVDocManager::goToDoc(quint32 docID, quint32 pageID, int step) {
    facadeLog(format("docID :%u  pageID :%u", docID, pageID));
    if (docID == currentDocID_ && pageID == currentPageID_ && step == currentStep_) return;
    currentDocID_ = docID;
    currentPageID_ = pageID;
    currentStep_ = step;
    redrawPage();
}

void OVDocManager::goToAnimation(int step) {
    facadeLog(format("doc go to animation  %d", step));
    if (auto* view = docView_()) view->goToAnimationStep(step);
}

void OVDocManager::pageReady(quint32 docID, const OVDocPage& page) {
    facadeLog("doc page ready");
    const auto stored = findPage(docID, page.pageID);
    if (!stored) return;
    stored->pageData = page.pageData;
    if (docID != currentDocID_ || page.pageID != currentPageID_) return;
    if (!keepsPicture_) return redrawPage();
    // Leaves the annotations time to come in, so that the old picture gives way to a complete one.
    const bool isSlow = platform::Device::current().systemVersionNumber() < 8;
    redrawTimer_.once(isSlow ? 5500ms : 3000ms, [this] { redrawPage(); });
}

void OVDocManager::receiveAnno(std::shared_ptr<OVAnnoBase> anno, quint32 docID, quint32 pageID) {
    const auto page = findPage(docID, pageID);
    if (!page) return;
    const auto* stroke = anno->as<OVAnnoFreePenEx>();
    // Settled before put below, after which find would succeed for a new annotation too. A whole
    // stroke or an id that is already there needs the page redrawn; anything else is drawn on top.
    const bool needsWholePage = stroke ? stroke->stepType == OVAnnoFreePenEx::Whole
                                       : page->annos.find(anno->annoID) != nullptr;
    if (stroke && stroke->stepType > OVAnnoFreePenEx::Begin) {
        // The assignment may free what stroke points to, so stroke must not be used further down.
        anno = grow(*page, *stroke);
    } else {
        page->annos.put(anno);
    }

    auto* view = viewShowing(docID, pageID);
    if (!view || !anno) return;
    if (!needsWholePage) return view->drawAnno(anno, page);
    if (page->pageData && !keepsPicture_) view->drawPage(page, docID);
}

void OVDocManager::removeAnno(qint64 annoID, quint32 docID, quint32 pageID) {
    facadeLog(format("annoID: %lld pageID: %u docID: %u", annoID, pageID, docID));
    const auto page = findPage(docID, pageID);
    if (!page) return;
    if (annoID == 0) page->annos.clear();
    else page->annos.remove(annoID);
    auto* view = viewShowing(docID, pageID);
    if (view && !keepsPicture_) view->drawPage(page, docID);
}

std::shared_ptr<OVDocPage> OVDocManager::findPage(quint32 docID, quint32 pageID) const {
    const auto document = documents_.find(docID);
    if (document == documents_.end()) return nullptr;
    const auto page = document->second->pages.find(pageID);
    return page == document->second->pages.end() ? nullptr : page->second;
}

OVDocDisplay* OVDocManager::viewShowing(quint32 docID, quint32 pageID) const {
    return docID == currentDocID_ && pageID == currentPageID_ ? docView_() : nullptr;
}

void OVDocManager::redrawPage() {
    const auto page = findPage(currentDocID_, currentPageID_);
    if (!page || !docView_()) return;
    // Without a page or a view, the flag and the timer stay as they are. Stopping the timer spares
    // a second redraw when goToDoc has come before the delayed one.
    keepsPicture_ = false;
    redrawTimer_.stop();
    docView_()->drawPage(page, currentStep_, currentDocID_);
}

void OVDocManager::clearWithoutDocuments() {
    if (!documents_.empty()) return;
    keepsPicture_ = false;
    if (docView_()) docView_()->clearPageAndAnno();
}
