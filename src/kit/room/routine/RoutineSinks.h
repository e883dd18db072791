#pragma once

#include <mutex>
#include <tuple>

#include "kit/room/events/IAsEvent.h"
#include "kit/room/events/IAudioEvent.h"
#include "kit/room/events/IChatEvent.h"
#include "kit/room/events/IDocEvent.h"
#include "kit/room/events/IFtEvent.h"
#include "kit/room/events/IHongbaoEvent.h"
#include "kit/room/events/ILodEvent.h"
#include "kit/room/events/IQaEvent.h"
#include "kit/room/events/IRoomEvent.h"
#include "kit/room/events/IVideoEvent.h"
#include "kit/room/events/IVoteEvent.h"

/// The sinks of a routine. In the place of a missing one stands one that does nothing.
class RoutineSinks {
public:
    template <class Event>
    Event* Get() {
        Slot<Event>& slot = std::get<Slot<Event>>(slots_);
        return slot.sink ? slot.sink : &slot.nobody;
    }

    /// No other thread is inside the old sink when this returns.
    template <class Event>
    void Set(Event* sink) {
        Slot<Event>& slot = std::get<Slot<Event>>(slots_);
        const std::scoped_lock lock(slot.lock);
        slot.sink = sink;
    }

    void Clear() {
        std::apply([this]<class... Events>(Slot<Events>&...) { (Set<Events>(nullptr), ...); },
                   slots_);
    }

    /// For other threads than the main one.
    template <class Event>
    auto CallLocked(auto call) {
        const std::scoped_lock lock(std::get<Slot<Event>>(slots_).lock);
        return call(*Get<Event>());
    }

private:
    template <class Event>
    struct Slot {
        Event* sink = nullptr;
        Event nobody;
        std::mutex lock;
    };

    std::tuple<Slot<IRoomEvent>, Slot<IChatEvent>, Slot<IDocEvent>, Slot<IAudioEvent>,
               Slot<ILodEvent>, Slot<IVideoEvent>, Slot<IFtEvent>, Slot<IVoteEvent>, Slot<IAsEvent>,
               Slot<IQaEvent>, Slot<IHongbaoEvent>>
        slots_;
};
