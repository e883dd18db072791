#pragma once

#include <cstdint>
#include <unordered_map>

#include "kit/base/core/TimeValue.h"
#include "kit/base/thread/IEventHandler.h"

/// Watches the sockets of one network thread and calls their handlers, on that thread only.
/// Handlers come and go from inside the calls.
class CACEReactor {
public:
    CACEReactor() = default;
    CACEReactor(const CACEReactor&) = delete;
    CACEReactor& operator=(const CACEReactor&) = delete;
    ~CACEReactor();

    int Open();

    /// Watches the handler's socket for exactly these events. RESULT_ALREADY_EXISTS when something
    /// was registered at that socket before and has been replaced.
    int RegisterHandler(IEventHandler* handler, uint32_t mask);

    /// Takes these events away, and the handler with the last of them. It isn't told.
    int RemoveHandler(IEventHandler* handler, uint32_t mask);

    /// Waits for events, at most that long, and has them handled.
    void HandleEvents(CTimeValueWrapper timeLimit);

    uint32_t GetEventCount() const { return eventCount_; } // of all sockets so far

    /// Ends the wait, from any thread.
    void Wake();

private:
    struct Entry {
        IEventHandler* handler;
        uint32_t mask;
        uint32_t generation; // tells the socket from a later one with the same number
    };

    int Watch(int handle, const Entry& entry);
    void Forget(int handle);
    void ProcessHandleEvent(int handle, uint32_t generation, uint32_t event);
    uint32_t ActiveEvents(int handle, uint32_t generation, uint32_t event) const;

    int epoll_ = -1;
    int wake_ = -1;
    std::unordered_map<int, Entry> entries_; // by socket
    uint32_t generation_ = 0;
    uint32_t eventCount_ = 0;
};
