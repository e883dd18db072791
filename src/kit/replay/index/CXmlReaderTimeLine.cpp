/*
 * Answers questions about the time line of a class, kept in items_ under keys that follow the
 * start times. SetDataItemTimeStamp places cursor_, and GetNextDataItem then draws one item per
 * call, beginning with the video parameters and the photo that a seek has left pending. The const
 * methods are lookups that don't move this position. Where several pages start at the same moment,
 * PageThatStays decides which of them counts.
 */
#include <algorithm>
#include <set>
#include <utility>

#include "kit/base/core/CLogWrapper.h"
#include "kit/replay/index/CXmlReader.h"

namespace {

constexpr uint64_t pastTheEnd = UINT64_MAX;
constexpr uint64_t shortestShowing = 500; // ms; a seek passes a page that goes sooner

/// Appends names that the list doesn't hold yet.
class NameList {
public:
    explicit NameList(std::vector<std::string>& names)
        : names_(names), listed_(names.begin(), names.end()) {}

    // False for an empty name and for one that is listed already, which includes the names the
    // caller's list held at the start.
    bool Add(const std::string& name) {
        if (name.empty() || !listed_.insert(name).second) return false;
        names_.push_back(name);
        return true;
    }

private:
    std::vector<std::string>& names_;
    std::set<std::string> listed_;
};

} // namespace

const DataItem* CXmlReader::GetNextDataItem(const IsLost& isLost) {
    if (pendingVideoParam_) return std::exchange(pendingVideoParam_, nullptr);
    if (pendingPhoto_) return std::exchange(pendingPhoto_, nullptr);
    auto next = items_.lower_bound(cursor_);
    if (next == items_.end()) return nullptr;
    // Pages that another page of the same moment replaces are skipped, but the loop stops at any
    // other item between them. With page A, an annotation and page B at one time, this call gives
    // the annotation and the next one gives B.
    const auto stays = PageThatStays(next, isLost);
    while (next != stays && next->second.kind == DataKind::Page) ++next;
    cursor_ = next->first + 1;
    return &next->second;
}

std::optional<uint32_t> CXmlReader::GetNextPageTime(uint32_t time) const {
    const auto page =
        std::find_if(items_.lower_bound(LastKeyOf(time)), items_.end(),
                     [](const auto& entry) { return entry.second.kind == DataKind::Page; });
    if (page == items_.end()) return {};
    return page->second.start;
}

// Looks from time up to, but not including, until, which is also the answer when nothing but chat
// lies between. time must not be later than until, or the range would run backwards.
uint32_t CXmlReader::GetNextEventTime(uint32_t time, uint32_t until) const {
    const auto end = items_.lower_bound(FirstKeyOf(until));
    const auto event =
        std::find_if(items_.lower_bound(FirstKeyOf(time)), end,
                     [](const auto& entry) { return entry.second.kind != DataKind::Chat; });
    return event == end ? until : event->second.start;
}

// Walks the time line from its beginning to find where to go on after a seek. The result is the
// latest document passed on the way to the chosen page, which GetNextDataItem won't bring when it
// lies before that page. It is null when no page is chosen.
const DataItem* CXmlReader::SetDataItemTimeStamp(uint32_t time) {
    logInfo("CXmlReader::SetDataItemTimeStamp  dwTimeStamp=", time);
    pendingPhoto_ = pendingVideoParam_ = nullptr;
    cursor_ = time == UINT32_MAX ? pastTheEnd : 0;
    if (time == 0 || time == UINT32_MAX) return nullptr;

    // Looks for a photo that began before the moment and still shows. One that starts exactly then
    // is left to the time line.
    const auto photo = std::ranges::find_if(
        photos_, [&](const DataItem* one) { return one->start < time && time <= one->end; });
    if (photo != photos_.end()) pendingPhoto_ = *photo;
    // The last match wins, so videoParams_ has to be in order of time.
    for (const DataItem* one : videoParams_)
        if (one->start < time) pendingVideoParam_ = one;

    const DataItem* document = nullptr;
    const uint64_t* openScreen = nullptr;
    const TimeLine::value_type* pageOfMoment = nullptr; // the first one
    for (const auto& entry : items_) {
        const auto& [key, item] = entry;
        cursor_ = key;
        if (item.kind == DataKind::Document) {
            document = &item;
        } else if (item.kind == DataKind::Page) {
            if (!pageOfMoment || pageOfMoment->second.start != item.start) pageOfMoment = &entry;
            // For a seek to 10000, a page that ends at 10400 is passed in favour of a later one.
            // The sum has 64 bits, so it can't wrap for times near UINT32_MAX.
            if (item.end <= time + shortestShowing) continue;
            cursor_ = pageOfMoment->first; // earlier pages of the moment stand in for lost ones
            return document;
        } else if (item.kind == DataKind::ScreenStart) {
            if (item.start >= time) return nullptr;
            openScreen = &key;
        } else if (item.kind == DataKind::ScreenStop && item.start <= time) {
            openScreen = nullptr;
        } else if (item.start >= time) {
            // A seek into a running screen share goes back to its start: with a share from 20000
            // to 50000 and a seek to 30000, the cursor lands on the item at 20000.
            cursor_ = openScreen ? *openScreen : key;
            return nullptr;
        }
    }
    cursor_ = std::max(cursor_ + 1, FirstKeyOf(time)); // a side file may still bring later items
    return nullptr;
}

void CXmlReader::GetFilesInRange(std::vector<std::string>& names, uint32_t from,
                                 uint32_t to) const {
    NameList list(names);
    if (from == 0) {
        list.Add(header_.annoFile);
        list.Add(header_.chatFile);
    }
    // The search goes by start times, so a page that already shows at `from` isn't added. Without
    // a predicate no page counts as lost, and the last one of each moment is taken.
    for (auto next = items_.lower_bound(FirstKeyOf(from)); next != items_.end(); ++next) {
        const DataItem& item = next->second;
        if (item.kind != DataKind::Page || PageThatStays(next, {}) != next) continue;
        // Ends at the first page that starts at `to` or later, or once a newly added page lasts
        // beyond it. A repeated name adds nothing and lets the walk go on.
        if (item.start >= to || (list.Add(item.text) && item.end > to)) return;
    }
}

void CXmlReader::GetAllFiles(std::vector<std::string>& names) const {
    NameList list(names);
    list.Add(header_.annoFile);
    list.Add(header_.chatFile);
    // Takes all pages of a moment, not just the last, because an earlier one can stand in for a
    // lost one.
    for (const auto& [key, item] : items_)
        if (item.kind == DataKind::Photo || item.kind == DataKind::Page) list.Add(item.text);
    for (const auto& text : texts_) list.Add(text);
}

std::string CXmlReader::GetDocumentXml(bool withHeader) const {
    return withHeader ? headerText_ + documentText_ + "</conf>" : documentText_;
}

std::vector<DocumentRecord> CXmlReader::BuildDocuments() const {
    std::vector<DocumentRecord> documents;
    std::map<uint32_t, size_t> places;
    for (const auto& [key, item] : items_)
        if (item.kind == DataKind::Document && places.emplace(item.id, documents.size()).second)
            documents.push_back({item.id, item.text, static_cast<uint16_t>(item.type)});
    for (const DataItem* page : GetPageList(0))
        documents[places.at(page->documentId)].pages.emplace(page->id, page);
    return documents;
}

// Puts the page that started last by the given time first, then the later ones: with starts 0,
// 4000 and 9000, time 5000 gives 4000 and 9000. Time 0 gives all pages.
std::vector<const DataItem*> CXmlReader::GetPageList(uint32_t time) const {
    std::vector<const DataItem*> pages;
    const DataItem* shown = nullptr;
    for (const auto& [key, item] : items_) {
        if (item.kind != DataKind::Page) continue;
        if (time == 0 || item.start > time) pages.push_back(&item);
        else shown = &item;
    }
    if (shown) pages.insert(pages.begin(), shown);
    return pages;
}

CXmlReader::TimeLine::const_iterator CXmlReader::FindPage(uint32_t time) const {
    return std::ranges::find_if(items_, [time](const auto& entry) {
        const DataItem& item = entry.second;
        return item.kind == DataKind::Page && item.start <= time && time < item.end;
    });
}

/// Of the pages of one moment, from the given one on: the last that can be had, or else the last.
CXmlReader::TimeLine::const_iterator CXmlReader::PageThatStays(TimeLine::const_iterator page,
                                                               const IsLost& isLost) const {
    if (page->second.kind != DataKind::Page) return page;
    auto last = page;
    // Goes backwards from the end of the moment, so the first page met is the last one shown. It
    // is kept in `last` in case all turn out to be lost. The walk ends at `page`, whose key must
    // therefore lie below LastKeyOf its start.
    for (auto next = items_.lower_bound(LastKeyOf(page->second.start)); next != page;) {
        if ((--next)->second.kind != DataKind::Page) continue;
        if (!isLost || !isLost(next->second.text)) return next;
        if (last == page) last = next;
    }
    return last;
}

std::vector<const DataItem*> CXmlReader::GetPageAndAnnotations(uint32_t time) const {
    auto next = FindPage(time);
    if (time == 0 || next == items_.end()) return {};
    std::vector<const DataItem*> found{&next->second};
    // Annotations that start exactly at the given time are left out.
    while (++next != items_.end() && next->second.start < time)
        if (next->second.kind == DataKind::Annotation) found.push_back(&next->second);
    return found;
}

std::optional<std::string> CXmlReader::GetPageContent(uint32_t time) const {
    const auto page = FindPage(time);
    if (page == items_.end()) return {};
    // The text of a page item is its file, not the bytes of it.
    return page->second.text;
}

const ScreenRange* CXmlReader::IsScreenTime(uint32_t time) const {
    const auto range = std::ranges::find_if(
        screens_, [time](const ScreenRange& one) { return one.start <= time && time < one.end; });
    return range == screens_.end() ? nullptr : &*range;
}

bool CXmlReader::HasVideoAt(uint32_t time) const {
    if (subRecords_.empty()) return !header_.noVideo;
    // Takes the first part that ends after the time, so the parts must be in order. With ends at
    // 60000 and 90000, time 60000 belongs to the second; from 90000 on there is no video.
    const auto part = std::ranges::find_if(
        subRecords_, [time](const CSubRecord& one) { return one.stop > time; });
    return part != subRecords_.end() && part->hasVideo;
}
