#pragma once

class AppDelegate;

/// Live classes and their replays.
void addLive(AppDelegate& delegate);
