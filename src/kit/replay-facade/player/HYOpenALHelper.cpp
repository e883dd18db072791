#include "kit/replay-facade/player/HYOpenALHelper.h"

#include <cstring>
#include <numeric>

#include "kit/base/core/CLogWrapper.h"
#include "kit/sound/ISoundSystem.h"

using namespace std::chrono_literals;

namespace {

constexpr size_t mostToSpare = soundRate * 100 / 1000;

} // namespace

HYOpenALHelper::HYOpenALHelper() = default;
HYOpenALHelper::~HYOpenALHelper() = default;

bool HYOpenALHelper::initOpenAL() {
    if (!output_) output_ = ISoundSystem::Instance().OpenOutput("");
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

    const size_t waiting = waitingSamples();
    leastWaiting_ = std::min(waiting, leastWaiting_.value_or(waiting));
    if (const int error = output_->Queue(samples))
        return logWarn("将缓存区插入队列发生错误, 错误信息: ", error);
    blocks_.push_back(samples.size());
}

void HYOpenALHelper::stop() {
    if (output_) output_->Stop();
    blocks_.clear();
    leastWaiting_.reset();
}

int HYOpenALHelper::queueLength() { return output_ ? output_->GetQueueLength() : 0; }

void HYOpenALHelper::getInfo() {
    logInfo("process = ", std::ssize(blocks_) - queueLength(), ", queued = ", blocks_.size());
}

/// Behind the block that is being played.
size_t HYOpenALHelper::waitingSamples() {
    for (const int queued = queueLength(); std::ssize(blocks_) > queued;) blocks_.pop_front();
    return blocks_.empty() ? 0 : std::accumulate(blocks_.begin() + 1, blocks_.end(), size_t(0));
}

// Blocks come in bursts; what was never needed in a whole second is delay.
void HYOpenALHelper::cleanBuffers() {
    if (std::exchange(leastWaiting_, {}).value_or(0) > mostToSpare) stop();
}
