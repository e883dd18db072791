#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "kit/room/doc/KtAnno.h"

/// The annotations of a page in the order of their arrival. A crowded page is as quick as an empty
/// one.
class KtAnnoList {
public:
    /// Puts it last, in place of an annotation of its kind and id. A pointer replaces any pointer.
    void AddOrReplace(std::shared_ptr<KtAnnoBase> anno);
    void Remove(int64_t id); // the first with the id
    void Clear() { *this = {}; }

    const KtAnnoBase* Get(int64_t id) const; // the first with the id
    /// The stroke with the id, to which points may be added.
    KtAnnoFreepenEx* FindStroke(int64_t id);
    std::vector<std::shared_ptr<KtAnnoBase>> GetAll() const;
    size_t GetCount() const { return annos_.size(); }

private:
    using Place = uint64_t;

    std::optional<Place> Find(int64_t id, std::optional<AnnoKind> kind) const;
    void Erase(std::optional<Place> place);

    std::map<Place, std::shared_ptr<KtAnnoBase>> annos_;
    std::set<std::pair<int64_t, Place>> placesById_;
    std::optional<Place> pointer_;
    Place next_ = 0;
};
