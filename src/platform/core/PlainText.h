#pragma once

#include <QString>

// What other programs put into texts and nobody sees, or sees as a box.

namespace platform {

/// A character that shows nothing and takes no room.
inline constexpr QChar nothing(0x200B);

/// Without line breaks, tabs and unseen marks, which come along from address books and pages.
QString onOneLine(QString text);

/// With "\n" for all other line breaks, such as a word processor's, and with `nothing` for other
/// control characters but the tab, and for the traces of pictures. Positions stay as they are.
QString withPlainBreaks(QString text);

} // namespace platform
