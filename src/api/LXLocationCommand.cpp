#include "api/LXLocationCommand.h"

#include "platform/core/Text.h"

using platform::intValue;

void LXLocationCommand_output::mapped() {
    for (const auto& region : regions) {
        if (intValue(region.pid) == 0)
            proviceArray.append({region.cityID, region.pid, region.name, {}});
    }
    for (const auto& region : regions) {
        for (auto& province : proviceArray) {
            if (intValue(region.pid) == intValue(province.proviceID))
                province.citysArray.append(region);
        }
    }
}
