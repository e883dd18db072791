/*
 * Cuts recorded samples of any length into blocks for the receiver, and skips what arrives in a
 * burst after a long pause.
 */
#include "kit/sound/CSoundTask.h"

namespace {

constexpr auto longestPause = 500ms; // of a server that is only busy
constexpr auto catchingUp = 300ms;

} // namespace

bool CSoundTask::Take(std::span<const int16_t> samples) {
    const auto now = std::chrono::steady_clock::now();
    // The first call counts as no pause. After a gap of 600 ms, what comes during the next 300 ms
    // is dropped.
    if (now - lastTaken_.value_or(now) > longestPause) freshFrom_ = now + catchingUp;
    lastTaken_ = now;
    if (now < freshFrom_) return IsWanted();

    taken_.insert(taken_.end(), samples.begin(), samples.end());
    size_t passed = 0;
    const auto pass = [&] { take_(std::span(taken_).subspan(passed, block)); };
    // With blocks of 160, 400 samples make two calls and leave 80.
    for (; passed + block <= taken_.size(); passed += block)
        if (!Call(pass)) return false;
    taken_.erase(taken_.begin(), taken_.begin() + static_cast<ptrdiff_t>(passed));
    return true;
}
