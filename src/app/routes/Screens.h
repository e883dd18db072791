#pragma once

#include <functional>
#include <memory>
#include <type_traits>
#include <typeinfo>

#include "app/LXViewController.h"

/// Makes the screens of all features from their routes, so that a link or a button opens a screen
/// without knowing its folder: `pushView(screens::make(routes::OrderDetail{.oid = id}))`. A route
/// is a plain struct of what the caller sets.
namespace screens {

using Ref = std::shared_ptr<LXViewController>;

template <class Route>
std::function<Ref(const Route&)>& factory() {
    static std::function<Ref(const Route&)> make;
    return make;
}

/// The class of the screen; null while no feature has added one.
template <class Route>
const std::type_info*& kind() {
    static const std::type_info* added = nullptr;
    return added;
}

/// Names the screen of a route, as each feature does for its own. A route without fields isn't
/// passed to the screen.
template <class Route, class Screen>
void add() {
    kind<Route>() = &typeid(Screen);
    factory<Route>() = []([[maybe_unused]] const Route& route) -> Ref {
        if constexpr (std::is_empty_v<Route>) {
            return std::make_shared<Screen>();
        } else {
            return std::make_shared<Screen>(route);
        }
    };
}

template <class Route>
Ref make(const Route& route) {
    const auto& made = factory<Route>();
    if (!made) qFatal("No feature has added %s", typeid(Route).name());
    return made(route);
}

/// Whether the screen is the one that the route leads to.
template <class Route>
bool is(const ui::Screen* screen) {
    const auto* added = kind<Route>();
    return screen && added && typeid(*screen) == *added;
}

} // namespace screens
