#include "kit/replay-facade/player/HYOpenALHelper.h"

#include <cstring>

#include "kit/base/core/CLogWrapper.h"
#include "kit/sound/ISoundSystem.h"

using namespace std::chrono_literals;

namespace {

constexpr size_t deviceBlock = soundRate * 20 / 1000;
constexpr size_t mostToSpare = soundRate * 100 / 1000;

} // namespace

HYOpenALHelper::HYOpenALHelper() = default;
HYOpenALHelper::~HYOpenALHelper() = default;

bool HYOpenALHelper::initOpenAL() {
    if (!output_)
        output_ =
            ISoundSystem::Instance().Play("", deviceBlock, [this](auto samples) { fill(samples); });
    if (!output_) {
        logWarn("HYOpenALHelper::initOpenAL, no sound output");
        return false;
    }
    timer_.every(1s, [this] { cleanBuffers(); });
    return true;
}

void HYOpenALHelper::insertPCMDataToQueue(std::span<const uint8_t> block) {
    std::vector<int16_t> samples(block.size() / sizeof(int16_t));
    if (samples.empty()) return logWarn("插入PCM数据为空, 返回");
    if (!output_) return;
    std::memcpy(samples.data(), block.data(), samples.size() * sizeof(int16_t));

    const std::scoped_lock lock(lock_);
    size_t waiting = 0; // behind the block that is being played
    for (size_t next = 1; next < blocks_.size(); ++next) waiting += blocks_[next].size();
    leastWaiting_ = std::min(waiting, leastWaiting_.value_or(waiting));
    blocks_.push_back(std::move(samples));
}

void HYOpenALHelper::stop() {
    const std::scoped_lock lock(lock_);
    blocks_.clear();
    played_ = 0;
    leastWaiting_.reset();
}

int HYOpenALHelper::queueLength() {
    const std::scoped_lock lock(lock_);
    return static_cast<int>(blocks_.size());
}

void HYOpenALHelper::getInfo() { logInfo("queued = ", queueLength()); }

/// Silence where nothing waits.
void HYOpenALHelper::fill(std::span<int16_t> samples) {
    const std::scoped_lock lock(lock_);
    while (!samples.empty() && !blocks_.empty()) {
        const auto rest = std::span(blocks_.front()).subspan(played_);
        const size_t count = std::min(rest.size(), samples.size());
        std::ranges::copy(rest.first(count), samples.begin());
        samples = samples.subspan(count);
        played_ += count;
        if (count < rest.size()) break;
        blocks_.pop_front();
        played_ = 0;
    }
    std::ranges::fill(samples, 0);
}

// Blocks come in bursts, so some have to wait. Sound that has waited through a whole second wasn't
// needed for that, and only comes late.
void HYOpenALHelper::cleanBuffers() {
    const auto least = [this] {
        const std::scoped_lock lock(lock_);
        return std::exchange(leastWaiting_, {});
    }();
    if (least.value_or(0) > mostToSpare) stop();
}
