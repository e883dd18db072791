#pragma once

#include <memory>
#include <type_traits>
#include <utility>

namespace platform {

/// Lets others find out whether an object still lives. Main thread only.
class Living {
public:
    Living() = default;
    Living(const Living&) {}                           // a copy lives its own life
    Living& operator=(const Living&) { return *this; } // NOLINT: nothing is assigned

    std::weak_ptr<const void> life() const {
        if (!life_) life_ = std::make_shared<char>();
        return life_;
    }

private:
    mutable std::shared_ptr<const void> life_;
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
