#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "kit/conference/messages/Ids.h"

/// Hears about the shared desktop, and gives the own. A picture comes as R, G, B bytes with the top
/// row first; it is captured as B, G, R with the bottom row first.
class IAsEvent {
public:
    virtual ~IAsEvent() = default;

    virtual void OnAsJoinConfirm(bool /*ready*/) {}
    virtual void OnAsBegin(UserId /*sharer*/) {} // all bits set when unknown
    virtual void OnAsData(std::span<const uint8_t> /*picture*/, int /*width*/, int /*height*/) {}
    virtual void OnAsEnd() {}

    // OnAsCaptureFrame and OnAsGetFrameRate run on the encoder's thread. They must neither call the
    // routine nor wait for the main thread, which waits for them when the sink is taken away.
    virtual bool OnAsCaptureFrame(std::string& /*picture*/, int& /*width*/, int& /*height*/) {
        return false;
    }
    virtual int OnAsGetFrameRate() { return -1; } // below 1: the module's own
};
