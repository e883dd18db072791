#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "platform/core/Weakly.h"

namespace platform {

/// Tells any number of listeners about an event, in the order in which they connected. A listener
/// goes with its owner. Listeners may connect, disconnect and destroy while they are told.
template <class... Arguments>
class Signal {
public:
    using Listener = std::function<void(const Arguments&...)>;

    void connect(const Living* owner, Listener listener) {
        std::erase_if(slots_, [](const auto& slot) { return slot->life.expired(); });
        slots_.push_back(std::make_shared<Slot>(Slot{owner, owner->life(), std::move(listener)}));
    }

    void disconnect(const Living* owner) {
        for (auto& slot : slots_) {
            if (slot->owner == owner) slot->life.reset();
        }
        std::erase_if(slots_, [owner](const auto& slot) { return slot->owner == owner; });
    }

    void operator()(const Arguments&... arguments) const {
        const auto told = slots_;
        for (const auto& slot : told) {
            if (!slot->life.expired()) slot->listener(arguments...);
        }
    }

private:
    struct Slot {
        const Living* owner;
        Life life;
        Listener listener;
    };
    std::vector<std::shared_ptr<Slot>> slots_;
};

/// A value that tells when it changes.
template <class Value>
class Observable {
public:
    Observable() = default;
    explicit Observable(Value value) : value_(std::move(value)) {}

    operator const Value&() const { return value_; }

    void set(Value value) {
        if (value != value_) write(std::move(value));
    }
    /// Tells also when the value is the same.
    void write(Value value) {
        value_ = std::move(value);
        changed(value_);
    }
    Observable& operator=(Value value) {
        set(std::move(value));
        return *this;
    }

    Signal<Value> changed;

private:
    Value value_{};
};

} // namespace platform
