/*
 * Drives a PulseAudio main loop by hand, one bounded turn at a time, so that the calling thread
 * can look after its task in between.
 */
#include "kit/sound/CPulseConnection.h"

#include <cerrno>

namespace {

constexpr int longestTurn = 200'000; // microseconds

} // namespace

CPulseConnection::CPulseConnection(const Pulse& pulse)
    : pulse_(pulse),
      loop_(pulse.newLoop()),
      context_(pulse.newContext(pulse.getApi(loop_), program_invocation_short_name)) {
    // This only starts connecting; the turns carry it on, and a failure shows in the state of the
    // context.
    pulse_.connect(context_, nullptr, PA_CONTEXT_NOFLAGS, nullptr);
}

CPulseConnection::~CPulseConnection() {
    pulse_.disconnect(context_);
    // The context uses the loop's API, so it goes before the loop.
    pulse_.releaseContext(context_);
    pulse_.freeLoop(loop_);
}

bool CPulseConnection::Turn() {
    return PA_CONTEXT_IS_GOOD(pulse_.getState(context_)) &&
           pulse_.prepare(loop_, longestTurn) >= 0 && pulse_.poll(loop_) >= 0 &&
           pulse_.dispatch(loop_) >= 0 && PA_CONTEXT_IS_GOOD(pulse_.getState(context_));
}
