#pragma once

#include <cstdint>
#include <memory>

// Memory for the bytes of packages, from any thread. Large blocks are made on one thread and
// dropped on another, in bursts. The allocator would return their pages to the system after each
// burst, which costs several times what sending them does: some are kept for the next.

/// Null when there is no memory.
std::unique_ptr<uint8_t[]> takeBlock(uint32_t size);

/// With the size that it was taken for.
void giveBlockBack(std::unique_ptr<uint8_t[]> block, uint32_t size);
