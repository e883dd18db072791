/*
 * Holds back block requests and hands them out one at a time, closest to a current block first.
 * Add fills the list, and Pick takes from it once the interval since the last pick is over. The
 * current block comes from SetCurrent, or from an Add that finds the list empty, and without it
 * Pick yields nothing.
 */
#include "kit/conference/cache/CCacheRequestQueue.h"

#include <algorithm>

void CCacheRequestQueue::SetCurrent(FileBlockId block, bool wideWindow) {
    current_ = block;
    wideWindow_ = wideWindow;
    interval_ = shortestInterval;
}

void CCacheRequestQueue::Add(Request request) {
    const auto queued = std::ranges::find(requests_, request.block, &Request::block);
    if (queued != requests_.end()) {
        queued->priority = request.priority;
        return;
    }
    if (requests_.empty() && !current_) current_ = request.block;
    requests_.push_back(request);
}

bool CCacheRequestQueue::Has(FileBlockId block) const {
    return std::ranges::count(requests_, block, &Request::block) > 0;
}

void CCacheRequestQueue::Remove(FileBlockId block) {
    std::erase_if(requests_, [&](const Request& request) { return request.block == block; });
}

void CCacheRequestQueue::RemoveFile(uint32_t fileHandle) {
    std::erase_if(requests_,
                  [&](const Request& request) { return request.block.fileHandle == fileHandle; });
    if (current_ && current_->fileHandle == fileHandle) current_.reset();
}

std::optional<CCacheRequestQueue::Request> CCacheRequestQueue::Pick() {
    if (!current_ || requests_.empty() || steadyNow() - lastPick_ < interval_) return {};
    // A block at most 2 away goes out with priority 0, whatever it was queued with; one from the
    // wider search keeps its own.
    if (const auto next = TakeWithin(2)) return Request{next->block, 0};
    if (!wideWindow_) return {};
    const auto further = TakeWithin(5);
    // Picking then rests until SetCurrent, or an Add to an empty list, names a block.
    if (!further) current_.reset();
    return further;
}

std::optional<CCacheRequestQueue::Request> CCacheRequestQueue::TakeWithin(uint32_t distance) {
    const auto near = std::ranges::find_if(requests_, [&](const Request& request) {
        // Block ids are unsigned, so the smaller is taken from the larger: ids 3 and 5 give 2 in
        // either order.
        const auto [low, high] = std::minmax(request.block.blockId, current_->blockId);
        return request.block.fileHandle == current_->fileHandle && high - low <= distance;
    });
    if (near == requests_.end()) return {};

    const Request request = *near;
    requests_.erase(near);
    lastPick_ = steadyNow();
    // The waits run 5, 6 and so on up to 15 s, then start again at 5 s.
    interval_ = interval_ >= 15s ? shortestInterval : interval_ + 1s;
    return request;
}
