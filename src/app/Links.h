#pragma once

#include <QString>

/// The decoded text, or the text as it is when a part of it can't be decoded.
QString percentDecoded(const QString& text);

/// "tel://" with what a telephone can dial; empty when something else is in the number.
QString telephoneAddress(const QString& number);
