#pragma once

class AppDelegate;

/// Puts the application together, before it launches: the screens, the artwork and the hooks of all
/// features.
void addFeatures(AppDelegate& delegate);
