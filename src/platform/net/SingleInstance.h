#pragma once

#include <QString>
#include <functional>

namespace platform {

// The program runs once, since a second one would write the same files. The desktop starts it anew
// for each address that other applications open in it; that process hands the address to the one
// that is running, and ends.

/// Takes the lock on the application's files for the life of the process. When another process has
/// it, that one gets the address as soon as it listens.
enum class Start { Alone, HandedOver, Blocked };
Start startAlone(const QString& url);

void receiveUrls(std::function<void(const QString& url)> receive);

} // namespace platform
