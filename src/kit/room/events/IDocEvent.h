#pragma once

#include <cstdint>

struct KtAnnoBase;
struct KtDocument;
struct KtPage;

/// Hears about the documents that are shown, and what is drawn on them.
class IDocEvent {
public:
    virtual ~IDocEvent() = default;

    /// Earlier documents are gone; those that still hold are opened again.
    virtual void OnDocJoinConfirm(bool /*ready*/) {}
    virtual void OnDocOpen(const KtDocument&) {}
    virtual void OnDocClose(uint32_t /*docId*/) {}
    virtual void OnDocGotoPage(uint32_t /*docId*/, uint32_t /*pageId*/, int /*step*/) {}
    virtual void OnDocSavedOnServer(uint32_t /*docId*/, bool /*saved*/, bool /*bySelf*/) {}
    /// The page has its bytes.
    virtual void OnDocPageReady(uint32_t /*docId*/, const KtPage&) {}
    virtual void OnDocAnnoAdd(uint32_t /*docId*/, uint32_t /*pageId*/, const KtAnnoBase&) {}
    /// The id 0 stands for all annotations of the page.
    virtual void OnDocAnnoRemove(uint32_t /*docId*/, uint32_t /*pageId*/, int64_t /*annoId*/) {}
};
