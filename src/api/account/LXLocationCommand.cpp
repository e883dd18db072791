#include "api/account/LXLocationCommand.h"

#include <map>

#include "platform/core/Text.h"

using platform::intValue;

void LXLocationCommand_output::mapped() {
    if (!regions_) return;
    std::map<int, QList<LXCityData>> below; // by the id of what they belong to
    for (const auto& region : *regions_) below[intValue(region.pid)] << region;
    proviceArray.emplace();
    for (const auto& [id, pid, name] : below[0])
        proviceArray->append({id, pid, name, below[intValue(id)]});
}
