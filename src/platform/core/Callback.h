#pragma once

#include <functional>

namespace platform {

/// Calls a copy of the callback, when there is one: it may replace itself while it runs.
template <class Signature, class... Arguments>
void call(std::function<Signature> callback, Arguments&&... arguments) {
    if (callback) callback(std::forward<Arguments>(arguments)...);
}

} // namespace platform

using platform::call;
