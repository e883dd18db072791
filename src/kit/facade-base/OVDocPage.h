#pragma once

#include <QByteArray>
#include <map>
#include <memory>
#include <optional>
#include <ranges>
#include <string_view>
#include <unordered_map>

#include "kit/facade-base/OVAnno.h"

/// The annotations of a page, one for each id, in the order of their arrival.
class OVAnnoList {
public:
    /// In the place of the one with its id, if any. A pointer has a new id at each of its moves,
    /// twenty times a second, and takes the place of the last.
    void put(std::shared_ptr<OVAnnoBase> anno);
    std::shared_ptr<OVAnnoBase> find(qint64 annoID) const;
    void remove(qint64 annoID);
    void clear();

    size_t size() const { return annos_.size(); }
    auto begin() const { return std::views::values(annos_).begin(); }
    auto end() const { return std::views::values(annos_).end(); }

private:
    using Place = quint64;

    void clear(Place place);

    std::map<Place, std::shared_ptr<OVAnnoBase>> annos_;
    std::unordered_map<qint64, Place> places_; // by id
    std::optional<Place> pointer_;
    Place next_ = 0;
};

struct OVDocPage {
    quint32 pageID = 0;
    qint16 pageWidth = 0;
    qint16 pageHeight = 0;
    /// A SWF movie or a JPEG picture, shared with the kit; null until it has arrived.
    std::shared_ptr<const std::string_view> pageData;
    QByteArray aniCfg; // its animation steps, as XML
    OVAnnoList annos;
};
