#pragma once

#include <optional>
#include <vector>

#include "kit/base/core/TimeValue.h"
#include "kit/conference/meeting/IMeetingSession.h"

/// Blocks that aren't needed yet. They are fetched slowly, and only near the one that was needed
/// last: the pages around the one that is shown.
class CCacheRequestQueue {
public:
    struct Request {
        FileBlockId block;
        uint8_t priority = 0;
    };

    /// With the wide window, blocks up to 5 away are fetched too.
    void SetCurrent(FileBlockId block, bool wideWindow);
    void Add(Request request);
    bool Has(FileBlockId block) const;
    void Remove(FileBlockId block);
    void RemoveFile(uint32_t fileHandle);

    /// The request whose turn has come, if any.
    std::optional<Request> Pick();

private:
    static constexpr CTimeValueWrapper shortestInterval = 5s;

    std::optional<Request> TakeWithin(uint32_t distance);

    std::vector<Request> requests_;
    std::optional<FileBlockId> current_;
    bool wideWindow_ = true;
    CTimeValueWrapper lastPick_ = steadyNow();
    CTimeValueWrapper interval_ = shortestInterval;
};
