#include "platform/core/Weakly.h"

#include <cassert>
#include <vector>

#include "kit/base/thread/MainThread.h"

namespace platform {

struct Life::Record {
    struct Guest {
        Life life;
        std::function<void()> sendAway;
    };
    const Living* living;
    std::vector<Guest> guests;
};

bool Life::expired() const {
    assert(isMainThread());
    const auto record = record_.lock();
    return !record || record->living->isEnding();
}

Living::~Living() { endLife(); }

Life Living::life() const {
    assert(isMainThread());
    if (!record_ && !hasEnded_) record_ = std::make_shared<Life::Record>(Life::Record{this, {}});
    return Life(record_);
}

void Living::atEnd(const Living* guest, std::function<void()> sendAway) const {
    if (life().expired()) return sendAway();
    std::erase_if(record_->guests, [](const auto& earlier) { return earlier.life.expired(); });
    record_->guests.push_back({guest->life(), std::move(sendAway)});
}

void Living::endLife() {
    assert(isMainThread());
    hasEnded_ = true;
    if (!record_) return;
    const auto guests = std::move(record_->guests);
    record_.reset();
    for (const auto& guest : guests) {
        if (!guest.life.expired()) guest.sendAway();
    }
}

} // namespace platform
