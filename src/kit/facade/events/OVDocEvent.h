#pragma once

#include "kit/facade/documents/OVDocManager.h"
#include "kit/facade/events/EventSink.h"
#include "kit/room/events/IDocEvent.h"

/// The documents are kept and drawn before the delegate hears of them.
class OVDocEvent final : public EventSink<IDocEvent, &OVBroadcastManager::documentDelegate> {
public:
    using EventSink::EventSink;

    void OnDocJoinConfirm(bool ready) override;
    void OnDocOpen(const KtDocument& document) override;
    void OnDocClose(uint32_t docId) override;
    void OnDocGotoPage(uint32_t docId, uint32_t pageId, int step) override;
    void OnDocSavedOnServer(uint32_t docId, bool saved, bool bySelf) override;
    void OnDocPageReady(uint32_t docId, const KtPage& page) override;
    void OnDocAnnoAdd(uint32_t docId, uint32_t pageId, const KtAnnoBase& anno) override;
    void OnDocAnnoRemove(uint32_t docId, uint32_t pageId, int64_t annoId) override;

private:
    OVDocManager documents_{[this] { return manager_.documentView(); }};
};
