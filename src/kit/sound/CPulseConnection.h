#pragma once

#include "kit/sound/Pulse.h"

/// A connection to the sound server, for one thread. It only reads what has come and never waits
/// for an answer, so a server that hangs holds up nobody.
class CPulseConnection {
public:
    explicit CPulseConnection(const Pulse& pulse);
    ~CPulseConnection();

    /// Handles what comes next, if it comes soon. False when there is no server (any more).
    bool Turn();
    /// Whether the server has answered.
    bool IsReady() const { return pulse_.getState(context_) == PA_CONTEXT_READY; }
    /// Whether the turns ended because no server listens.
    bool IsRefused() const { return pulse_.getError(context_) == PA_ERR_CONNECTIONREFUSED; }

    pa_context* GetContext() const { return context_; }
    /// Answers to a request come during a turn.
    void Ask(pa_operation* request) const {
        if (request) pulse_.releaseOperation(request);
    }

private:
    const Pulse& pulse_;
    pa_mainloop* const loop_;
    pa_context* const context_;
};
