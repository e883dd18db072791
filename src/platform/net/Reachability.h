#pragma once

#include <functional>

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
    /// The one handler that some screens share: a new one replaces the old one. It is told the
    /// present state once, soon after it was set.
    void setHandler(const Living* owner, std::function<void(Reach)> handler);

private:
    Reachability();
    void report(Reach state);
    void tellHandler();

    Reach state_ = Reach::Unknown;
    bool isSetByHand_ = false;
    std::function<void(Reach)> handler_;
    bool isHandlerTold_ = true;
};

} // namespace platform
