#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <vector>

#include "kit/base/IEventHandler.h"

/// Waits for the sockets of one network thread and calls their handlers, on that thread only.
/// Handlers come and go from inside the calls.
class CACEReactor {
public:
    CACEReactor();
    ~CACEReactor();
    CACEReactor(const CACEReactor&) = delete;
    CACEReactor& operator=(const CACEReactor&) = delete;

    /// Watches the handler's socket for exactly this mask. RESULT_ALREADY_EXISTS when something was
    /// registered at that socket before and has been replaced.
    int RegisterHandler(IEventHandler* handler, uint32_t mask);

    /// Takes these events away, and the handler with the last of them. It isn't told.
    int RemoveHandler(IEventHandler* handler, uint32_t mask);

private:
    struct Entry {
        IEventHandler* handler = nullptr;
        uint32_t mask = 0;
        uint32_t generation = 0; // tells a reused socket number from the one that had the event
    };

    std::vector<Entry> entries_; // by socket
};
