#include "kit/sound/CSoundTask.h"

bool CSoundTask::Take(std::span<const int16_t> samples) {
    taken_.insert(taken_.end(), samples.begin(), samples.end());
    size_t passed = 0;
    const auto pass = [&] { take_(std::span(taken_).subspan(passed, block)); };
    for (; passed + block <= taken_.size(); passed += block)
        if (!Call(pass)) return false;
    taken_.erase(taken_.begin(), taken_.begin() + static_cast<ptrdiff_t>(passed));
    return true;
}
