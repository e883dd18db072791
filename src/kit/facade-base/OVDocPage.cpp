#include "kit/facade-base/OVDocPage.h"

#include <algorithm>

void OVAnnoList::put(std::shared_ptr<OVAnnoBase> anno) {
    size_t index = indexOf(anno->annoID);
    if (index == size() && anno->isPointer())
        index = size_t(std::ranges::find_if(annos_, &OVAnnoBase::isPointer) - annos_.begin());
    if (index == size()) return annos_.push_back(std::move(anno));
    annos_[index] = std::move(anno);
}

std::shared_ptr<OVAnnoBase> OVAnnoList::find(qint64 annoID) const {
    const size_t index = indexOf(annoID);
    return index < size() ? annos_[index] : nullptr;
}

void OVAnnoList::remove(qint64 annoID) {
    std::erase_if(annos_, [annoID](const auto& anno) { return anno->annoID == annoID; });
}

void OVAnnoList::clear() { annos_.clear(); }

size_t OVAnnoList::indexOf(qint64 annoID) const {
    return size_t(std::ranges::find(annos_, annoID, &OVAnnoBase::annoID) - annos_.begin());
}
