/*
 * Builds and splits the "*"-separated ids that name playable items, so that an item's kind, owner,
 * name and url travel in one string.
 */
#include "kit/room/lod/LodItem.h"

#include "kit/base/core/TextUtil.h"
#include "kit/room/config/ConferenceSettings.h"

namespace {

// Without a "*" the whole rest is taken and fields becomes empty, so a short id yields empty
// parts.
std::string takeFirst(std::string_view& fields) {
    std::string first(fields.substr(0, fields.find('*')));
    fields.remove_prefix(std::min(first.size() + 1, fields.size()));
    return first;
}

std::string takeLast(std::string_view& fields) {
    std::string last(fields.substr(fields.rfind('*') + 1));
    fields.remove_suffix(std::min(last.size() + 1, fields.size()));
    return last;
}

} // namespace

LodId ParseLodId(std::string_view id) {
    LodId parsed;
    const std::string kind = takeFirst(id);
    if (kind == "local") parsed.type = LOD_LOCAL;
    if (kind == "relay") parsed.type = LOD_RELAY;
    parsed.owner = UserId{leadingUnsigned(takeFirst(id))};
    // The tail is cut from the back, so the name may itself hold a "*": "local*7*a*b.mp4*C:/x"
    // gives name "a*b.mp4" and url "C:/x". A relay has three fields there, which are dropped.
    if (parsed.type == LOD_RELAY) {
        for (int field = 0; field < 3; ++field) takeLast(id);
    } else {
        parsed.url = takeLast(id);
    }
    parsed.name = id;
    return parsed;
}

std::string makeLodId(UserId owner, const std::string& name, const std::string& url) {
    return "local*" + std::to_string(static_cast<int64_t>(owner)) + "*" + name + "*" + url;
}

std::string makeLodId(const LodSource& source) {
    return "server*-1*" + source.name + "*" + source.url;
}

std::string makeLodId(const RelaySource& source) {
    return "relay*-1*" + source.name + "*" + source.siteId + "*" + source.confId + "*" +
           source.serviceType;
}
