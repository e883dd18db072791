#pragma once

#include <QByteArray>

/// The document without the odd values for which a strict parser refuses all of it: what a student
/// typed reaches every other student. Half a character becomes U+FFFD, a control character or a
/// stray backslash is escaped, a number that no type holds becomes a text.
QByteArray repairedJson(const QByteArray& bytes);
