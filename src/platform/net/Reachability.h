#pragma once

#include "platform/core/Signal.h"

namespace platform {

enum class Reach { Unknown, None, Cellular, Wifi };

/// Whether and how the network can be reached. The device's kind of data network follows it.
class Reachability {
public:
    static Reachability& shared();

    Reach state() const { return state_; }
    bool isReachable() const { return state_ != Reach::None; }
    bool isWifi() const { return state_ == Reach::Wifi; }
    void set(Reach state); // by hand; the system is no longer asked

    Signal<Reach> changed;

private:
    Reachability();
    void report(Reach state);

    Reach state_ = Reach::Unknown;
    bool isSetByHand_ = false;
};

} // namespace platform
