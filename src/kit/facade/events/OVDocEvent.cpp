/*
 * Converts what the room reports about documents into facade models, brings the document manager
 * up to date with them, and then tells the delegate. The model made for a callback serves both.
 */
#include "kit/facade/events/OVDocEvent.h"

#include "kit/facade/FacadeLog.h"
#include "kit/facade/models/OVConverter.h"
#include "kit/room/doc/KtAnno.h"
#include "platform/core/Text.h"

using namespace OVConverter;
using Delegate = OVBroadcastDocumentDelegate;

void OVDocEvent::OnDocJoinConfirm(bool ready) {
    documents_.docJoinConfirm(ready);
    tell(&Delegate::didReceiveDocModuleInitResult, ready);
}

void OVDocEvent::OnDocOpen(const KtDocument& document) {
    const auto model = convertFromKtDoc(document);
    documents_.docOpened(model);
    // Told even when the manager didn't keep the document because no join has been ready yet.
    tell(&Delegate::didOpenDocument, *model);
}

void OVDocEvent::OnDocClose(uint32_t docId) {
    documents_.docClosed(docId);
    tell(&Delegate::didCloseDocument, docId);
}

void OVDocEvent::OnDocGotoPage(uint32_t docId, uint32_t pageId, int step) {
    documents_.goToDoc(docId, pageId, step);
    // The delegate takes the page before the document, the reverse of this callback; both are
    // plain numbers, so a mix-up would compile.
    tell(&Delegate::didSlideToPage, pageId, docId, step);
}

void OVDocEvent::OnDocSavedOnServer(uint32_t docId, bool saved, bool bySelf) {
    facadeLog(platform::format("docID: %u  bSaved: %d  bySelf: %d", docId, saved, bySelf));
    tell(&Delegate::docSavedOnServer, docId, saved, bySelf);
}

void OVDocEvent::OnDocPageReady(uint32_t docId, const KtPage& page) {
    const auto model = convertFromPage(page);
    documents_.pageReady(docId, *model);
    tell(&Delegate::didFinishLoadingPage, *model, docId);
}

void OVDocEvent::OnDocAnnoAdd(uint32_t docId, uint32_t pageId, const KtAnnoBase& anno) {
    // A cleaner has no model. It leaves the stored annotations alone, and the delegate hears of it
    // as a null pointer.
    const auto model = anno.kind == ANNO_CLEANER ? nullptr : convertFromAnno(anno);
    if (model) documents_.receiveAnno(model, docId, pageId);
    // For a further pen step this is the step alone, not the grown stroke, which the manager keeps
    // for itself. The local model owns the pointer during the call.
    tell(&Delegate::didReceiveAnno, model.get(), pageId, docId);
}

void OVDocEvent::OnDocAnnoRemove(uint32_t docId, uint32_t pageId, int64_t annoId) {
    documents_.removeAnno(annoId, docId, pageId);
    tell(&Delegate::didRemoveAnno, annoId, pageId, docId);
}
