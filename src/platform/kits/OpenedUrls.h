#pragma once

#include <QString>
#include <functional>

namespace platform {

// Addresses that other applications open in this one. The desktop starts the program anew for each;
// that process hands the address to the one that is running, and ends.

/// Takes the lock on the application's files for the life of the process. When another one has it,
/// that gets the address as soon as it listens.
enum class Start { Alone, HandedOver, Blocked };
Start startAlone(const QString& url);

bool handOver(const QString& url); // false: none is running
void receiveUrls(std::function<void(const QString& url)> receive);

/// Tells the desktop, once, that addresses with these schemes belong to this program.
void registerSchemes(const QStringList& schemes);

} // namespace platform
