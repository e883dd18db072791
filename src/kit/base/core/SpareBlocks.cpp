#include "kit/base/core/SpareBlocks.h"

#include <bit>
#include <map>
#include <mutex>
#include <new>
#include <vector>

namespace {

constexpr size_t mostOfOneSize = 4 << 20; // bytes: what may wait between two threads

struct Spares {
    std::mutex lock;
    std::map<size_t, std::vector<std::unique_ptr<uint8_t[]>>> bySize; // powers of two
};

Spares& spares() {
    static Spares& all = *new Spares; // packages may outlive any static object
    return all;
}

bool isKept([[maybe_unused]] size_t size) {
#ifdef SANITIZED
    return false; // the sanitizer is to see where every block ends, and when
#else
    return size > 4096 && size <= 131072; // more than a page, and no more than is received at once
#endif
}

std::unique_ptr<uint8_t[]> allocate(size_t size) {
    return std::unique_ptr<uint8_t[]>(new (std::nothrow) uint8_t[size]);
}

} // namespace

std::unique_ptr<uint8_t[]> takeBlock(uint32_t size) {
    if (!isKept(size)) return allocate(size);

    const size_t room = std::bit_ceil(size);
    std::scoped_lock lock(spares().lock);
    auto& blocks = spares().bySize[room];
    if (blocks.empty()) return allocate(room);
    std::unique_ptr<uint8_t[]> block = std::move(blocks.back());
    blocks.pop_back();
    return block;
}

void giveBlockBack(std::unique_ptr<uint8_t[]> block, uint32_t size) {
    if (!isKept(size)) return;

    const size_t room = std::bit_ceil(size);
    std::scoped_lock lock(spares().lock);
    auto& blocks = spares().bySize[room];
    if (blocks.size() * room < mostOfOneSize) blocks.push_back(std::move(block));
}
