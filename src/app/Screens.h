#pragma once

#include <QVariantMap>
#include <functional>
#include <memory>

#include "app/LXViewController.h"

/// Makes the screens of all features by their names, so that a link or a button opens a screen
/// without knowing its folder. Each feature adds its own at start-up.
namespace screens {

using Factory = std::function<std::shared_ptr<LXViewController>(const QVariantMap& fields)>;

Factory add(const QString& name, Factory factory); // returns the one before, if any

/// The screen with the fields that its caller sets. One that no feature has added yet is a plain
/// base screen that says so.
std::shared_ptr<LXViewController> make(const QString& name, const QVariantMap& fields = {});

/// Whether a screen was made under that name.
bool is(const ui::Screen* screen, const QString& name);

} // namespace screens
