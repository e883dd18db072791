#pragma once

#include <QString>
#include <functional>
#include <type_traits>

#include "platform/core/Weakly.h"

namespace platform {

/// Events that many screens care about, known by name. Delivered at once, in the caller.
void notify(const QString& name);
void observe(const Living* owner, const QString& name, std::function<void()> listener);

/// The name of an event that carries a value. Who observes it by its bare name hears it too.
template <class Value>
struct Notification {
    const char* name;
};

namespace untyped {
void notify(const QString& name, const void* value);
void observe(const Living* owner, const QString& name, std::function<void(const void*)> listener);
} // namespace untyped

template <class Value>
void notify(Notification<Value> event, const std::type_identity_t<Value>& value) {
    untyped::notify(event.name, &value);
}

template <class Value, class Listener>
void observe(const Living* owner, Notification<Value> event, Listener listener) {
    untyped::observe(owner, event.name, [listener = std::move(listener)](const void* value) {
        if (value) listener(*static_cast<const Value*>(value));
    });
}

} // namespace platform
