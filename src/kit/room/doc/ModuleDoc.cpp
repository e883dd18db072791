/*
 * Keeps the documents of a room alike for all its users. One of mine takes its id from the stock
 * of file handles in OpenDoc, gets its pages through DocTranslataData and is announced by
 * DocTranslateEnd; meanwhile translating_ holds it. Messages from others come in through OnData,
 * which passes them to OnDocument, OnCommand or OnAnno. The bytes of pages travel separately
 * through the file cache and arrive in OnRequestCacheData. After a lost connection
 * OnRegisterConfirm starts ProcessFailover, which sorts out what is kept, sent again or finished.
 */
#include "kit/room/doc/ModuleDoc.h"

#include <algorithm>

#include "kit/base/files/Paths.h"
#include "kit/room/config/ConferenceSettings.h"
#include "kit/room/doc/DocMessages.h"
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/users/UserMgr.h"

namespace {

constexpr size_t handlesInStock = 5;
constexpr uint16_t savedDocResource = 25;

// Priorities of the file cache.
constexpr uint8_t atOnce = 0;
constexpr uint8_t inItsTurn = 2;

// Only the low 16 bits go out, and OnStep keeps no more than these: step 65537 would arrive as 1.
uint32_t stepOnWire(int step) { return step & 0xFFFF; }

} // namespace

void ModuleDoc::SetFeature(const ConferenceSettings& settings) {
    savedOnServer_ = settings.doc.saved;
}

// Without a ready session nothing more happens, and the documents stay as they are for a later
// confirmation.
void ModuleDoc::OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                                  IFileBlock* fileBlock) {
    ModuleBase::OnRegisterConfirm(result, resources, fileBlock);
    logInfo("ModuleDoc::OnRegisterConfirm, isReady = ", IsReady(),
            ", server failover = ", IsFailover(), " this=", this);
    // Told before all else, since the sink then forgets the documents that it has.
    routine_.Sink<IDocEvent>()->OnDocJoinConfirm(IsReady());
    if (!IsReady()) return;
    ApplyFileHandles();
    ProcessFailover();
    PublishSavedDocs();
}

void ModuleDoc::OnUnRegister(int reason) {
    ModuleBase::OnUnRegister(reason);
    // The id outlives active_, so that ProcessFailover can show the same document again. When
    // nothing is active, an id noted earlier stays.
    if (active_) lastActive_ = active_->id;
    active_ = nullptr;
}

// Unlike OnUnRegister this forgets the documents as well, so a later ProcessFailover finds nothing
// to bring back.
void ModuleDoc::OnNewClass() {
    fileHandles_.clear();
    documents_.clear();
    active_ = translating_ = nullptr;
    lastActive_.reset();
    translateEndPending_ = false;
    unsent_.reset();
}

void ModuleDoc::ApplyFileHandles() {
    // Counts requests, not answers, as the handles arrive later in OnData. With 3 in stock it asks
    // for 2.
    for (size_t held = fileHandles_.size(); held < handlesInStock; ++held)
        if (SendToServer(pdu_file_handle{}))
            logInfo("ModuleDoc::ApplyFileHandles: Broadcast this=", this);
}

// On a rejoin the same server tells all documents again. A new one knows none: I tell it mine.
void ModuleDoc::ProcessFailover() {
    logInfo("ModuleDoc::ProcessFailover: server failover = ", IsFailover(), " this=", this);
    // Emptied first, because OnDocument ignores a document that is still listed when the server
    // tells it again.
    const std::vector<Document> before = std::exchange(documents_, {});
    const std::optional<uint32_t> wasActive = std::exchange(lastActive_, std::nullopt);
    active_ = nullptr;
    if (translating_) ResetFileHandleOwner(translating_->id, true);
    for (const Document& document : before) {
        // It is in the list too when an earlier attempt to send it failed. DocTranslateEnd below
        // takes care of it.
        if (document == translating_) continue;
        ResetFileHandleOwner(document->id, IsMine(*document));
        if (!IsFailover() || !IsMine(*document)) continue;
        documents_.push_back(document);
        // Must be set before ShowAgain, which announces the current page for the active document
        // only.
        if (document->id == wasActive) active_ = document;
        ShowAgain(*document);
    }
    // The conversion ended while there was no session, or sending failed then. DocTranslateEnd
    // sets the flag again itself if it fails once more.
    const bool hasEnded = std::exchange(translateEndPending_, false);
    if (hasEnded && translating_) DocTranslateEnd(translating_->id, true);
}

void ModuleDoc::ShowAgain(KtDocument& document) {
    logInfo("ModuleDoc::ProcessFailover: bFailover doc id = ", document.id, " this=", this);
    // The document goes first, since receivers drop annotations for a page that they can't find.
    SendDocument(document);
    routine_.Sink<IDocEvent>()->OnDocOpen(document);
    for (const KtPage& page : document.pages) {
        routine_.Sink<IDocEvent>()->OnDocPageReady(document.id, page);
        for (const auto& anno : page.annos.GetAll()) {
            // A stroke that was cut off goes out as complete. As a later step, it would find no
            // stroke to add to at a receiver who lacks its start.
            if (anno->kind == ANNO_FREEPEN_EX)
                static_cast<KtAnnoFreepenEx&>(*anno).stepType = STROKE_COMPLETE;
            if (const auto bytes = encodeAnno(*anno))
                SendData(GetDefaultChannel(), SendFlags::Command, *bytes);
            routine_.Sink<IDocEvent>()->OnDocAnnoAdd(document.id, page.id, *anno);
        }
    }
    // Comes last, when the others have the pages to which they are told to turn.
    if (active_.get() == &document) NotifyGotoPage(document);
}

void ModuleDoc::PublishSavedDocs() {
    // A single resource of this kind shows that the list is already published, so it isn't
    // published twice.
    if (GetResources().Find(savedDocResource)) return;
    for (const auto& [id, text] : savedOnServer_)
        GetResources().Publish({.type = savedDocResource, .description = id, .text = text});
}

// The caller shares the document, which thus lives on even if it is taken out of documents_
// meanwhile.
ModuleDoc::Document ModuleDoc::FindDoc(uint32_t docId) const {
    const auto found = std::ranges::find(documents_, docId, &KtDocument::id);
    return found == documents_.end() ? nullptr : *found;
}

// The page belongs to the document in documents_, so the pointer is good only while that stays
// listed and its pages don't move.
KtPage* ModuleDoc::FindPage(uint32_t docId, uint32_t pageId) const {
    const Document document = FindDoc(docId);
    return document ? document->FindPage(pageId) : nullptr;
}

bool ModuleDoc::IsMine(const KtDocument& document) const {
    return document.owner == routine_.Me().id;
}

const KtDocument* ModuleDoc::OpenDoc(const std::string& path) {
    logInfo("ModuleDoc::OpenDoc: fileName=", path, ", m_fhm.count()=", fileHandles_.size(),
            " this=", this);
    // One conversion runs at a time, and without a handle there would be no id. The caller gets
    // null and may try again when handles have come.
    if (translating_ || fileHandles_.empty() || path.empty()) return nullptr;
    translating_ = std::make_shared<KtDocument>();
    translating_->id = fileHandles_.front();
    translating_->name = nameOf(path);
    translating_->owner = routine_.Me().id;
    translateEndPending_ = false;
    // The handle is now used up as the document's id, and the stock is filled again for the next
    // one.
    fileHandles_.pop_front();
    ApplyFileHandles();
    return translating_.get();
}

bool ModuleDoc::DocTranslataData(uint32_t docId, const KtPage& converted) {
    // Once the end was told, no more pages are taken, even while the document still waits to be
    // sent.
    if (!translating_ || translating_->id != docId || translateEndPending_) return false;
    KtPage& page = translating_->pages.emplace_back(converted);
    // Takes the page's id for a name, so page 3 is called "3".
    page.name = std::to_string(static_cast<int32_t>(page.id));
    page.extraText.clear();
    page.step = 0;
    page.annos.Clear();
    // Null stands for bytes that are elsewhere, and SendPage reads through the pointer. A page
    // without content therefore gets empty bytes.
    if (!page.bytes) page.bytes = share({});
    // Without a session the page keeps its bytes until DocTranslateEnd sends them.
    if (IsReady()) SendPage(docId, page);
    return true;
}

// A sent page drops its bytes: the file cache has them, and gives them back as for any other page.
void ModuleDoc::SendPage(uint32_t docId, KtPage& page) {
    if (SendCacheData({docId, page.id}, *page.bytes)) page.bytes = nullptr;
    else
        logError("ModuleDoc::DocTranslataData: SendCacheData err, Doc id = ", docId,
                 ", page id = ", page.id, " this=", this);
}

bool ModuleDoc::DocTranslateEnd(uint32_t docId, bool success) {
    if (!success) {
        // Some pages may have gone to the cache already, as each is sent when it is converted.
        CancelCacheData(docId);
        translating_ = nullptr;
        return true;
    }
    const Document document = translating_;
    if (!document) return false;
    // Set before the check for a session, so that an end without one is remembered and
    // ProcessFailover can call here again.
    translateEndPending_ = true;
    if (!IsReady()) return true;

    // After a failure translating_ and the flag stay set. The next ProcessFailover then repeats
    // the attempt, and OpenDoc takes no other document until that is settled.
    if (SendDocument(*document)) {
        translating_ = nullptr;
        translateEndPending_ = false;
    } else {
        logError("ModuleDoc::DocTranslateEnd, send new doc err, id = ", docId, " this=", this);
    }
    // Pages that still have bytes were converted without a session or couldn't be sent; the others
    // dropped theirs in SendPage.
    for (KtPage& page : document->pages)
        if (page.bytes) SendPage(document->id, page);
    // It may be listed from an earlier attempt.
    if (!FindDoc(document->id)) documents_.push_back(document);
    routine_.Sink<IDocEvent>()->OnDocOpen(*document);
    // Asks for the bytes that SendPage has dropped, as for a document of someone else.
    for (const KtPage& page : document->pages) RequestPage(document->id, page, inItsTurn);
    return true;
}

bool ModuleDoc::SendDocument(const KtDocument& document) {
    // None when a text or list doesn't fit its field, which counts as a failure like a refused
    // send.
    const auto bytes = encodeDocument(document);
    return bytes && SendData(GetDefaultChannel(), SendFlags::Command, *bytes) == RESULT_OK;
}

bool ModuleDoc::OpenDocByName(const std::string& name, bool flag) {
    const UserInfo& me = routine_.Me();
    // The flag serves as an index, 0 or 1, into the two message types.
    return SendToServer(pdu_open_by_name{pdu_open_by_name::types[flag], me.id, me.name, name});
}

// Takes nothing out of the list: that happens in OnCommand, when the close command arrives.
bool ModuleDoc::CloseDoc(uint32_t docId, bool flag) {
    logInfo("ModuleDoc::CloseDoc: docId = ", docId, " this=", this);
    const Document document = FindDoc(docId);
    if (!document) return false;
    if (!IsReady()) {
        logError("ModuleDoc::NotifyDocClose: m_pSess == NULL this=", this);
        return false;
    }
    // Only the owner has put pages into the cache, so only he withdraws them.
    if (IsMine(*document)) CancelCacheData(docId);
    return SendToAll(DocCommand{PD_CMD_CLOSED, docId, 0, flag}, true);
}

bool ModuleDoc::NofityDocSaveOnServer(uint32_t docId) {
    if (!IsReady()) logError("ModuleDoc::NofityDocSaveOnServer: m_pSess == NULL this=", this);
    // The outcome comes later as PD_CMD_SERVER_SAVE_RESP, and OnCommand then sets savedOnServer.
    return SendToServer(DocCommand{PD_CMD_SERVER_SAVE, docId});
}

bool ModuleDoc::GotoPage(uint32_t docId, uint32_t pageId, bool sync) {
    logInfo("ModuleDoc::GotoPage: docId=", docId, ", pageId=", pageId, ", sync2other=", sync,
            " this=", this);
    // An id that is negative as a signed number, such as -1, means page 0.
    if (static_cast<int32_t>(pageId) < 0) pageId = 0;
    const Document document = FindDoc(docId);
    // Sets the new document and tells in one step whether it was the one on show. With an unknown
    // id none is active afterwards.
    const bool wasActive = std::exchange(active_, document) == document;
    if (!document) return false;

    // Going back rewinds the page that is left, as does going back from the first one.
    KtPage* left = wasActive ? document->GetCurrentPage() : nullptr;
    // Going from page 5 at step 3 to page 4 sets page 5 back to step 0. A negative step is left
    // alone.
    if (left && (left->id == pageId + 1 || (left->id == 0 && pageId == 0)))
        left->step = std::min(left->step, 0);

    document->TurnTo(pageId);
    // Read after the turn: if the page isn't there, the old one stays and its step is reported.
    const KtPage* page = document->GetCurrentPage();
    const int step = page ? page->step : 0;
    if (sync) NotifyGotoPage(*document);
    // NotifyGotoPage requests the page itself, so this is for the case without it.
    if (!sync && page) RequestPage(docId, *page, atOnce);
    routine_.OnDocGotoPage(docId, pageId, step);
    return true;
}

void ModuleDoc::NotifyGotoPage(KtDocument& document) {
    logInfo("ModuleDoc::NotifyGotoPage: pDoc=", &document, " this=", this);
    const KtPage* page = document.GetCurrentPage();
    if (!IsReady() || !page) return;
    // Receivers of the command request this page at once, so the owner names it to his cache
    // beforehand.
    if (IsMine(document)) SetFirstCacheData({document.id, page->id});
    SendToAll(DocCommand{PD_CMD_ACTIVE, document.id, page->id, stepOnWire(page->step)});
    RequestPage(document.id, *page, atOnce);
}

bool ModuleDoc::GotoAnimation(uint32_t docId, uint32_t pageId, int step, bool sync) {
    logInfo("ModuleDoc::GotoAnimation: docId=", docId, ", pageId=", pageId, ", step=", step,
            ", sync2other=", sync, " this=", this);
    if (!IsReady()) return false;
    if (KtPage* page = FindPage(docId, pageId)) page->step = step;
    // Without sync the step is only noted here, and the call succeeds.
    return !sync || SendToAll(DocCommand{PD_CMD_ANISTEP, docId, pageId, stepOnWire(step)});
}

void ModuleDoc::RequestPage(uint32_t docId, const KtPage& page, uint8_t priority) {
    // Bytes that are there already aren't fetched again, which makes repeated calls harmless.
    if (!page.bytes) RequestCacheData({docId, page.id}, priority);
}

void ModuleDoc::OnRequestCacheData(FileBlockId block, const SharedBytes& bytes) {
    logInfo("ModuleDoc::OnRequestCacheData: docId = ", block.fileHandle,
            ", pageId = ", block.blockId, ", dataLen = ", bytes->size(), " this=", this);
    KtPage* page = FindPage(block.fileHandle, block.blockId);
    // The document may have been closed since the request. The same page may also have been
    // requested twice, in its turn and then at once; the sink hears of the first arrival only.
    if (!page || page->bytes) return;
    page->bytes = bytes;
    routine_.Sink<IDocEvent>()->OnDocPageReady(block.fileHandle, *page);
}

void ModuleDoc::OnData(SendFlags, UserId sender, std::string_view bytes) {
    const UserMgr& users = routine_.GetUserTable();
    if (moduleTypeOf(bytes) == PDU_TYPE_PD_DOC) {
        const auto document = std::make_shared<KtDocument>(decodeDocument(bytes));
        if (document->owner == UserId{}) document->owner = sender; // some clients leave it out
        // Until a page is shown, the server tells what it has kept. Whoever was allowed to say it
        // may have left since, and another be known by his id.
        if (!active_ || users.HasSay(sender, document->owner)) OnDocument(document);
        return;
    }
    // The types are tried in turn: document, then command or handle, and what none of these has
    // taken is tried as an annotation.
    const bool isAnno = !decodeModulePdu<DocPdu>(bytes).Dispatch(
        [&](const DocCommand& command) {
            // A page takes the place of the one that is shown, whosever the new one is.
            const bool turns = command.code == PD_CMD_ACTIVE || command.code == PD_CMD_ANISTEP;
            // Closing and saving are judged by the document they name, turning by the one it
            // replaces.
            const Document changed = turns ? active_ : FindDoc(command.docId);
            if (!changed || users.HasSay(sender, changed->owner)) OnCommand(command);
        },
        [&](const pdu_file_handle& handle) {
            // Zero is no handle. Those kept here become document ids in OpenDoc.
            if (handle.value != 0 && users.HasSay(sender)) fileHandles_.push_back(handle.value);
        });
    if (!isAnno) return;
    if (const auto anno = decodeAnno(bytes)) OnAnno(anno, sender);
}

void ModuleDoc::OnDocument(const Document& document) {
    logInfo("ModuleDoc::ReciveDocData : PDU_TYPE_PD_DOC, docId=", document->id,
            " name=", document->name, " this=", this);
    if (FindDoc(document->id)) return;
    documents_.push_back(document);
    routine_.Sink<IDocEvent>()->OnDocOpen(*document);
    // All pages are fetched ahead in the background order; the one on show is asked for with
    // atOnce.
    for (const KtPage& page : document->pages) RequestPage(document->id, page, inItsTurn);
}

void ModuleDoc::OnCommand(const DocCommand& command) {
    logInfo("ModuleDoc::ReciveDocData: PDU_TYPE_PD_COMMAND = ", command.code,
            ", fh=", command.docId, ",bh=", command.second, ", step=", command.third,
            " this=", this);
    // Handled before the search below, as a turn to an unknown document still has an effect on
    // active_.
    if (command.code == PD_CMD_ACTIVE || command.code == PD_CMD_ANISTEP) return OnStep(command);
    const Document document = FindDoc(command.docId);
    if (!document) return;

    if (command.code == PD_CMD_CLOSED) {
        if (active_ == document) active_ = nullptr;
        // The local pointer keeps the document alive for the lines after this.
        std::erase(documents_, document);
        // For another's document the requests under way are dropped; for my own, CloseDoc has
        // withdrawn the pages.
        if (!IsMine(*document)) CancelRequestCacheData(command.docId);
        routine_.Sink<IDocEvent>()->OnDocClose(command.docId);
    } else if (command.code == PD_CMD_SERVER_SAVE_RESP) {
        document->savedOnServer = command.second == 0;
        routine_.Sink<IDocEvent>()->OnDocSavedOnServer(command.docId, document->savedOnServer,
                                                       NodeId{command.third} == GetMyNodeId());
    }
}

void ModuleDoc::OnStep(const DocCommand& command) {
    const bool turns = command.code == PD_CMD_ACTIVE;
    const uint32_t pageId = command.second;
    const auto step = static_cast<uint16_t>(command.third);
    const Document document = FindDoc(command.docId);
    // An animation step turns the page only when nothing is on show. Otherwise it just notes the
    // step on the page it names.
    if (turns || !active_) {
        active_ = document;
        if (document) document->TurnTo(pageId);
    }
    // From here on a turn has its document, on which the request below relies.
    if (turns && !document) return;

    if (KtPage* page = FindPage(command.docId, pageId)) page->step = step;
    // After a turn to an unknown page this is the page that was current before. An animation step
    // requests nothing.
    if (const KtPage* shown = turns ? document->GetCurrentPage() : nullptr)
        RequestPage(command.docId, *shown, atOnce);
    routine_.OnDocGotoPage(command.docId, pageId, step);
}
