#pragma once

#include <QString>

/// What every form asks of a mobile number.
inline bool isPhoneNumber(const QString& text) { return text.size() == 11 && text.startsWith('1'); }
