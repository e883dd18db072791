#include "kit/facade-base/OVDocPage.h"

#include <utility>

void OVAnnoList::put(std::shared_ptr<OVAnnoBase> anno) {
    const auto known = places_.find(anno->annoID);
    size_t place = annos_.size();
    if (known != places_.end()) place = known->second;
    else if (anno->isPointer() && pointer_) place = *pointer_;

    if (place == annos_.size()) annos_.emplace_back();
    else places_.erase(annos_[place]->annoID);
    places_[anno->annoID] = place;
    if (anno->isPointer()) pointer_ = place;
    else if (pointer_ == place) pointer_.reset();
    annos_[place] = std::move(anno);
}

std::shared_ptr<OVAnnoBase> OVAnnoList::find(qint64 annoID) const {
    const auto known = places_.find(annoID);
    return known == places_.end() ? nullptr : annos_[known->second];
}

void OVAnnoList::remove(qint64 annoID) {
    const auto known = places_.find(annoID);
    if (known == places_.end()) return;
    const auto left = std::exchange(annos_, {});
    const size_t removed = known->second;
    clear();
    for (size_t place = 0; place < left.size(); ++place)
        if (place != removed) put(left[place]);
}

void OVAnnoList::clear() { *this = {}; }
