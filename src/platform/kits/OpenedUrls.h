#pragma once

#include <QString>
#include <functional>

namespace platform {

// Addresses that other applications open in this one. The desktop starts the program anew for each;
// that process hands the address to the one that is running, and ends.

bool handOver(const QString& url); // false: none is running
void receiveUrls(std::function<void(const QString& url)> receive);

/// Tells the desktop, once, that addresses with these schemes belong to this program.
void registerSchemes(const QStringList& schemes);

} // namespace platform
