/*
 * Puts SWF pages and their annotations on the base page view. Loose bytes and a document's page
 * both end in openPage(); annotations then go into the list of the page itself and are drawn from
 * there.
 */
#include "kit/replay-facade/documents/OVVodDocSwfView.h"

#include <QFile>

#include "kit/base/core/SharedBytes.h"

void OVVodDocSwfView::drawPage(const QByteArray& data, quint32 width, quint32 height,
                               const QString& animationsPath) {
    const auto page = std::make_shared<OVDocPage>();
    page->pageData = share(data.toStdString());
    page->pageWidth = qint16(width);
    page->pageHeight = qint16(height);
    // Animations are optional: without a readable file aniCfg stays empty.
    if (QFile file(animationsPath); file.exists() && file.open(QIODevice::ReadOnly))
        page->aniCfg = file.readAll();
    openPage(page);
}

void OVVodDocSwfView::drawDocument(const OVVodDocument& document) {
    const int index = document.currentPageIndex;
    // The index is a place in the container's order, not a key. One outside the range leaves the
    // present page.
    if (index >= 0 && index < std::ssize(document.pages))
        openPage(std::next(document.pages.begin(), index)->second);
}

void OVVodDocSwfView::openPage(std::shared_ptr<OVDocPage> page) {
    setDocPage(std::move(page));
    if (openDocPage()) goToAnimationStep(0);
}

void OVVodDocSwfView::vodDrawAnnos(std::span<const std::shared_ptr<OVAnnoBase>> annos) {
    if (annos.empty() || !docPage()) return;
    if (annos.size() == 1) return drawSingleAnno(annos.front());
    docPage()->annos.clear();
    for (const auto& anno : annos) docPage()->annos.put(anno);
    redrawAnnos();
}

void OVVodDocSwfView::drawSingleAnno(const std::shared_ptr<OVAnnoBase>& anno) {
    if (!docPage()) return;
    OVAnnoList& annos = docPage()->annos;
    const auto* cleaner = anno->as<OVAnnoCleaner>();
    if (!cleaner) annos.put(anno);
    else if (cleaner->removedAnnoID == 0) annos.clear();
    else annos.remove(cleaner->removedAnnoID);
    redrawAnnos();
}
