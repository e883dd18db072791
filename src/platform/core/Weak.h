#pragma once

#include "platform/core/Weakly.h"

namespace platform {

/// Knows a living object by one of its interfaces, and forgets it when it goes.
template <class Interface>
class Weak {
public:
    Weak() = default;
    template <class Object>
    Weak(Object* object) : object_(object) {
        if (object) life_ = object->life();
    }

    Interface* get() const { return life_.expired() ? nullptr : object_; }
    Interface* operator->() const { return get(); }
    explicit operator bool() const { return get(); }

private:
    Interface* object_ = nullptr;
    Life life_;
};

} // namespace platform
