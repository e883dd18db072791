/*
 * Keeps annotations under place numbers that only grow, so walking the map gives the order of
 * arrival. A set of pairs of id and place finds them by id without a search through all. Both must
 * change together, which AddOrReplace and Erase see to.
 */
#include "kit/room/doc/KtAnnoList.h"

void KtAnnoList::AddOrReplace(std::shared_ptr<KtAnnoBase> anno) {
    const bool isPointer = anno->kind == ANNO_POINTER_EX;
    Erase(isPointer ? pointer_ : Find(anno->id, anno->kind));

    const Place place = next_++;
    if (isPointer) pointer_ = place;
    placesById_.emplace(anno->id, place);
    annos_.emplace_hint(annos_.end(), place, std::move(anno));
}

void KtAnnoList::Remove(int64_t id) { Erase(Find(id, std::nullopt)); }

const KtAnnoBase* KtAnnoList::Get(int64_t id) const {
    const auto place = Find(id, std::nullopt);
    return place ? annos_.at(*place).get() : nullptr;
}

KtAnnoFreepenEx* KtAnnoList::FindStroke(int64_t id) {
    const auto place = Find(id, ANNO_FREEPEN_EX);
    return place ? static_cast<KtAnnoFreepenEx*>(annos_.at(*place).get()) : nullptr;
}

std::vector<std::shared_ptr<KtAnnoBase>> KtAnnoList::GetAll() const {
    std::vector<std::shared_ptr<KtAnnoBase>> all;
    for (const auto& [place, anno] : annos_) all.push_back(anno);
    return all;
}

std::optional<KtAnnoList::Place> KtAnnoList::Find(int64_t id, std::optional<AnnoKind> kind) const {
    // Pairs sort by id, then by place. With id 5 at places 2 and 9, the search starts at 2 and may
    // go on to 9 for another kind.
    for (auto it = placesById_.lower_bound({id, 0}); it != placesById_.end() && it->first == id;
         ++it)
        if (!kind || annos_.at(it->second)->kind == kind) return it->second;
    return std::nullopt;
}

void KtAnnoList::Erase(std::optional<Place> place) {
    if (!place) return;
    // Extracted rather than erased, because its id is still needed for the other index.
    const auto erased = annos_.extract(*place);
    placesById_.erase({erased.mapped()->id, *place});
    if (pointer_ == place) pointer_.reset();
}
