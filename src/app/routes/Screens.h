#pragma once

#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

#include "app/LXViewController.h"

/// Makes the screens of all features from their routes, so that a link or a button opens a screen
/// without knowing its folder: `pushView(screens::make(routes::OrderDetail{.oid = id}))`. A route
/// is a plain struct of what the caller sets; its `screen` names the class that it leads to.
namespace screens {

using Ref = std::shared_ptr<LXViewController>;

template <class Route>
std::function<Ref(const Route&)>& factory() {
    static std::function<Ref(const Route&)> make;
    return make;
}

/// Each feature does this for its routes. The screen is made from the route, if that has fields.
template <class Route, class Screen>
void add() {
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
    if (!made) qFatal("No feature has added %s", Route::screen);
    return made(route);
}

/// Whether the screen is the one that the route leads to.
template <class Route>
bool is(const ui::Screen* screen) {
    const auto* own = dynamic_cast<const LXViewController*>(screen);
    return own && own->name() == Route::screen;
}

} // namespace screens
