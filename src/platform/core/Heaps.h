#pragma once

#include <malloc.h>

namespace platform {

/// For the first line of a program, before it has threads.
inline void tuneHeaps() {
    // Each class and replay has new threads. With a heap for each, what they free would stay
    // resident in up to eight heaps a core, where no other thread uses it.
    mallopt(M_ARENA_MAX, 2);
    // Moving pictures, and what the kits receive, are allocated many times a second, and new pages
    // cost more than filling them. The largest is a buffer of 10 MB that libmpv clears for each
    // movie.
    mallopt(M_MMAP_THRESHOLD, 16 << 20);
    mallopt(M_TRIM_THRESHOLD, 32 << 20);
}

} // namespace platform
