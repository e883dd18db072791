#include "api/LXLocationCommand.h"

#include <map>

#include "platform/core/Text.h"

using platform::intValue;

void LXLocationCommand_output::mapped() {
    std::map<int, qsizetype> provinces; // where they stand, by their ids
    for (const auto& region : regions) {
        if (intValue(region.pid) != 0) continue;
        provinces.emplace(intValue(region.cityID), proviceArray.size());
        proviceArray.append({region.cityID, region.pid, region.name, {}});
    }
    for (const auto& region : regions) {
        const auto province = provinces.find(intValue(region.pid));
        if (province != provinces.end()) proviceArray[province->second].citysArray.append(region);
    }
}
