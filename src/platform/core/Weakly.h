#pragma once

#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

namespace platform {

class Living;

/// Knows whether an object may still be called.
class Life {
public:
    Life() = default; // of nobody: it has expired
    bool expired() const;
    void reset() { record_.reset(); }

private:
    friend class Living;
    struct Record;
    explicit Life(std::weak_ptr<const Record> record) : record_(std::move(record)) {}

    std::weak_ptr<const Record> record_;
};

/// Lets others find out whether an object still lives. The life of screens and views is over before
/// their first destructor runs; any other object whose members call out while they go begins its
/// destructor with endLife(). Main thread only.
class Living {
public:
    Living() = default;
    Living(const Living&) {}                           // a copy lives its own life
    Living& operator=(const Living&) { return *this; } // NOLINT: nothing is assigned
    virtual ~Living();

    Life life() const;
    /// Sends a guest away when this life ends, unless the guest has gone before.
    void atEnd(const Living* guest, std::function<void()> sendAway) const;

protected:
    void endLife();
    virtual bool isEnding() const { return false; } // true: over, though endLife() is to come

private:
    friend class Life;
    mutable std::shared_ptr<Life::Record> record_;
    bool hasEnded_ = false;
};

/// A callback that does nothing (and returns an empty value) once its owner is gone.
template <class Owner, class Function>
auto weakly(const Owner* owner, Function function) {
    return [life = owner->life(), function = std::move(function)](auto&&... arguments) mutable {
        using Result = decltype(function(std::forward<decltype(arguments)>(arguments)...));
        if constexpr (std::is_void_v<Result>) {
            if (!life.expired()) function(std::forward<decltype(arguments)>(arguments)...);
        } else {
            return life.expired() ? Result{}
                                  : function(std::forward<decltype(arguments)>(arguments)...);
        }
    };
}

} // namespace platform

using platform::weakly;
