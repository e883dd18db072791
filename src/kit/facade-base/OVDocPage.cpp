#include "kit/facade-base/OVDocPage.h"

#include <utility>

void OVAnnoList::put(std::shared_ptr<OVAnnoBase> anno) {
    const auto known = places_.find(anno->annoID);
    const Place place = known != places_.end()          ? known->second
                        : anno->isPointer() && pointer_ ? *pointer_
                                                        : next_++;
    clear(place);
    places_[anno->annoID] = place;
    if (anno->isPointer()) pointer_ = place;
    annos_[place] = std::move(anno);
}

std::shared_ptr<OVAnnoBase> OVAnnoList::find(qint64 annoID) const {
    const auto known = places_.find(annoID);
    return known == places_.end() ? nullptr : annos_.at(known->second);
}

void OVAnnoList::remove(qint64 annoID) {
    if (const auto known = places_.find(annoID); known != places_.end()) clear(known->second);
}

void OVAnnoList::clear() { *this = {}; }

void OVAnnoList::clear(Place place) {
    const auto cleared = annos_.extract(place);
    if (!cleared) return;
    places_.erase(cleared.mapped()->annoID);
    if (pointer_ == place) pointer_.reset();
}
