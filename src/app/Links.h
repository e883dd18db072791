#pragma once

#include <QString>

class LXViewController;

// How the links of this application begin, and those of its sister.
inline constexpr QLatin1String ownScheme("velmar://?");
QString sisterScheme();

/// Hands a link to the router, from a screen; without one only what needs no screen happens.
void openLink(const QString& url, LXViewController* from);

/// The decoded text, or the text as it is when a part of it can't be decoded.
QString percentDecoded(const QString& text);

/// "tel://" with what a telephone can dial; empty when something else is in the number.
QString telephoneAddress(const QString& number);
