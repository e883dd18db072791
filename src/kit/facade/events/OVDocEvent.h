/*
 * Connects the room's document callbacks with a document manager of its own and with the document
 * delegate. A callback that changes documents, pages or annotations first goes to documents_ and
 * then through tell, so a delegate that looks at the view finds the change already handled. The
 * kept documents live as long as the sink.
 */
#pragma once

#include "kit/facade/FacadeLog.h"
#include "kit/facade/documents/OVDocManager.h"
#include "kit/facade/events/EventSink.h"
#include "kit/room/doc/KtAnno.h"
#include "kit/room/events/IDocEvent.h"
#include "platform/core/Text.h"

/// The documents are kept and drawn before the delegate hears of them.
class OVDocEvent final : public EventSink<IDocEvent, &OVBroadcastManager::documentDelegate> {
public:
    using EventSink::EventSink;

    void OnDocJoinConfirm(bool ready) override {
        documents_.docJoinConfirm(ready);
        tell(&Delegate::didReceiveDocModuleInitResult, ready);
    }
    void OnDocOpen(const KtDocument& document) override {
        const auto model = OVConverter::convertFromKtDoc(document);
        // Has to precede tell: the delegate may bring about the end of this sink, and documents_
        // would go with it.
        documents_.docOpened(model);
        tell(&Delegate::didOpenDocument, *model);
    }
    void OnDocClose(uint32_t docId) override {
        documents_.docClosed(docId);
        tell(&Delegate::didCloseDocument, docId);
    }
    void OnDocGotoPage(uint32_t docId, uint32_t pageId, int step) override {
        documents_.goToDoc(docId, pageId, step);
        tell(&Delegate::didSlideToPage, pageId, docId, step);
    }
    void OnDocSavedOnServer(uint32_t docId, bool saved, bool bySelf) override {
        facadeLog(platform::format("docID: %u  bSaved: %d  bySelf: %d", docId, saved, bySelf));
        tell(&Delegate::docSavedOnServer, docId, saved, bySelf);
    }
    void OnDocPageReady(uint32_t docId, const KtPage& page) override {
        const auto model = OVConverter::convertFromPage(page);
        // The manager takes only the page data from the model and puts it into the page it already
        // keeps, whose annotations therefore stay.
        documents_.pageReady(docId, *model);
        tell(&Delegate::didFinishLoadingPage, *model, docId);
    }
    void OnDocAnnoAdd(uint32_t docId, uint32_t pageId, const KtAnnoBase& anno) override {
        const auto model = anno.kind == ANNO_CLEANER ? nullptr : OVConverter::convertFromAnno(anno);
        if (model) documents_.receiveAnno(model, docId, pageId);
        // The pointer is null for a cleaner, and is otherwise held by model until the call
        // returns.
        tell(&Delegate::didReceiveAnno, model.get(), pageId, docId);
    }
    void OnDocAnnoRemove(uint32_t docId, uint32_t pageId, int64_t annoId) override {
        documents_.removeAnno(annoId, docId, pageId);
        // An id of 0, which empties the page in the manager, reaches the delegate as 0 as well.
        tell(&Delegate::didRemoveAnno, annoId, pageId, docId);
    }

private:
    // The function holds the address of this sink, so the sink must stay where it was built. It is
    // called only when a view is needed, and then takes the one the manager has at that time.
    OVDocManager documents_{[this] { return manager_.documentView(); }};
};
