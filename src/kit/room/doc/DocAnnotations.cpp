#include "kit/room/doc/DocMessages.h"
#include "kit/room/doc/ModuleDoc.h"
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/users/UserMgr.h"

namespace {

constexpr SendFlags annoFlags = SendFlags::ModuleData | SendFlags::Exempt;
constexpr auto pointerPause = 51ms;
constexpr size_t pointsPerMessage = 16;

/// A point under the pen's own width would add nothing to be seen.
bool extends(const KtAnnoFreepenEx& stroke, AnnoPoint point) {
    // The first point has nothing to be compared with.
    if (stroke.points.empty()) return true;
    const double dx = static_cast<double>(point.x) - stroke.points.back().x;
    const double dy = static_cast<double>(point.y) - stroke.points.back().y;
    // With a line size of 4 the limit is 19: a move by (4, 1) gives 17 and is refused, one by (4,
    // 2) gives 20 and is taken.
    return dx * dx + dy * dy > stroke.lineSize * stroke.lineSize + 3;
}

} // namespace

bool ModuleDoc::AddAnno(uint32_t docId, uint32_t pageId, KtAnnoBase& anno) {
    KtPage* page = FindPage(docId, pageId);
    if (!page) return false;
    anno.docId = docId;
    anno.pageId = pageId;
    // Set whatever the caller has filled in, since MayDraw compares the owner with the sender.
    anno.owner = routine_.Me().id;

    if (anno.kind == ANNO_FREEPEN_EX) {
        auto& stroke = static_cast<KtAnnoFreepenEx&>(anno);
        return stroke.stepType == STROKE_START ? StartStroke(*page, stroke)
                                               : ContinueStroke(*page, stroke);
    }
    if (anno.kind == ANNO_POINTER_EX) {
        const auto now = steadyNow();
        // A pointer that follows the last accepted one by less than the pause is dropped, and the
        // caller gets false.
        if (lastPointer_ && now - *lastPointer_ < pointerPause) return false;
        lastPointer_ = now;
    }
    if (anno.kind == ANNO_FREEPEN) static_cast<KtAnnoFreepen&>(anno).color &= 0xFFFFFF;

    anno.id = NewAnnoId();
    // The list gets a copy of its own, so the caller may go on using his annotation.
    page->annos.AddOrReplace(copyOf(anno));
    doSendAnno(anno);
    return true;
}

bool ModuleDoc::StartStroke(KtPage& page, KtAnnoFreepenEx& start) {
    if (start.points.empty()) return false;
    start.id = NewAnnoId();
    page.annos.AddOrReplace(copyOf(start));
    doSendAnno(start);
    // Keeps the id, colour and width for the messages to come. The points are cleared because the
    // first ones have just gone out with the start.
    unsent_ = start;
    unsent_->stepType = STROKE_CONTINUE;
    unsent_->points.clear();
    return true;
}

bool ModuleDoc::ContinueStroke(KtPage& page, KtAnnoFreepenEx& more) {
    // Looked up anew each time, as a cleaner may have removed the stroke since the last point. It
    // must also be on the page that is named now.
    KtAnnoFreepenEx* stroke = unsent_ ? page.annos.FindStroke(unsent_->id) : nullptr;
    if (!stroke) return false;
    more.id = stroke->id;

    if (more.stepType == STROKE_END) {
        // The gathered points go before the end, as receivers append in the order of arrival.
        SendUnsentPoints();
        unsent_.reset();
        doSendAnno(more);
        stroke->points.insert(stroke->points.end(), more.points.begin(), more.points.end());
        stroke->stepType = STROKE_COMPLETE;
        return true;
    }
    if (more.points.empty()) return true;
    // Only the first point of a step is taken; the end above takes all of its points.
    const AnnoPoint point = more.points.front();
    if (!extends(*stroke, point)) return false;
    stroke->points.push_back(point);
    unsent_->points.push_back(point);
    // My own list has each point at once, the others get them sixteen at a time or at the end.
    if (unsent_->points.size() >= pointsPerMessage) SendUnsentPoints();
    return true;
}

void ModuleDoc::SendUnsentPoints() {
    if (!unsent_->points.empty()) doSendAnno(*unsent_);
    unsent_->points.clear();
}

bool ModuleDoc::RemoveAnno(uint32_t docId, uint32_t pageId, const KtAnnoBase& anno) {
    if (!FindPage(docId, pageId)) return false;
    SendCleaner(anno.docId, anno.pageId, anno.id);
    return true;
}

bool ModuleDoc::RemoveAllAnno(uint32_t docId, uint32_t pageId) {
    if (!FindPage(docId, pageId)) return false;
    SendCleaner(docId, pageId, 0);
    return true;
}

void ModuleDoc::SendCleaner(uint32_t docId, uint32_t pageId, int64_t removedId) {
    KtAnnoCleaner cleaner;
    cleaner.id = NewAnnoId();
    cleaner.docId = docId;
    cleaner.pageId = pageId;
    cleaner.removedId = removedId;
    doSendAnno(cleaner, true);
}

void ModuleDoc::doSendAnno(const KtAnnoBase& anno, bool backToMe) {
    if (!IsReady()) return logError("ModuleDoc::doSendAnno: m_pSess == NULL this=", this);
    if (const auto bytes = encodeAnno(anno))
        SendData(GetDefaultChannel(), annoFlags, *bytes, backToMe);
}

// The id ends with the present millisecond, or with the next one when that is taken.
int64_t ModuleDoc::NewAnnoId() {
    uint32_t tick = GetTickCount();
    // The signed difference stands the wrap of the tick count: 5 after 0xFFFFFFFF is 6 later. A
    // second id within tick 1000 gets 1001.
    if (lastIdTick_ && static_cast<int32_t>(tick - *lastIdTick_) <= 0) tick = *lastIdTick_ + 1;
    lastIdTick_ = tick;
    // The low half of the user's id fills the upper 32 bits, so users who differ there can't make
    // the same id.
    return static_cast<int64_t>(toNumber(routine_.Me().id) << 32 | tick);
}

/// Others than the staff and the document's owner leave alone what they haven't drawn themselves.
bool ModuleDoc::MayDraw(const KtPage& page, const KtAnnoBase& anno, UserId sender) const {
    // The document must exist; OnAnno makes sure of it by finding the page first.
    if (routine_.GetUserTable().HasSay(sender, FindDoc(anno.docId)->owner)) return true;
    const auto* cleaner = dynamic_cast<const KtAnnoCleaner*>(&anno);
    const KtAnnoBase* drawn = page.annos.Get(cleaner ? cleaner->removedId : anno.id);
    // Compared by the low 32 bits, since no more of an owner's id travels.
    const auto onWire = [](UserId user) { return static_cast<uint32_t>(toNumber(user)); };
    // An id not yet on the page is a new drawing and is let through, but a cleaner must name
    // something that the sender has drawn.
    return drawn ? onWire(drawn->owner) == onWire(sender) : !cleaner;
}

void ModuleDoc::OnAnno(const std::shared_ptr<KtAnnoBase>& anno, UserId sender) {
    KtPage* page = FindPage(anno->docId, anno->pageId);
    if (!page || !MayDraw(*page, *anno, sender)) return;

    if (anno->kind == ANNO_CLEANER) {
        const int64_t removedId = static_cast<KtAnnoCleaner&>(*anno).removedId;
        if (removedId == 0) page->annos.Clear();
        else page->annos.Remove(removedId);
        return routine_.Sink<IDocEvent>()->OnDocAnnoRemove(anno->docId, anno->pageId, removedId);
    }

    const auto* more = dynamic_cast<const KtAnnoFreepenEx*>(anno.get());
    // A complete stroke or a start stands for itself; the later steps only bring points for a
    // stroke already in the list.
    if (!more || more->stepType <= STROKE_START) {
        page->annos.AddOrReplace(anno);
    } else if (KtAnnoFreepenEx* stroke = page->annos.FindStroke(more->id)) {
        stroke->stepType = more->stepType == STROKE_END ? STROKE_COMPLETE : more->stepType;
        stroke->points.insert(stroke->points.end(), more->points.begin(), more->points.end());
    }
    // The sink gets the message as it came, so for a later step it sees the new points and not the
    // whole stroke.
    routine_.Sink<IDocEvent>()->OnDocAnnoAdd(anno->docId, anno->pageId, *anno);
}
