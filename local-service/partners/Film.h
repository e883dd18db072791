#pragma once

#include "local-service/partners/Scripts.h"

namespace local {

/// Makes "movie.mp4" or, smaller, the play list "list.m3u8", which takes a second. Answers that
/// file and those that the list names, by their names.
QMap<QString, QByteArray> film(const Script& script, const QString& file);

} // namespace local
