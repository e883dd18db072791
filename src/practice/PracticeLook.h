#pragma once

#include <vector>

#include "app/views/PlainLook.h"

namespace practice {

using namespace plain;

inline const QColor rightGreen(52, 186, 120);
inline const QColor wrongRed = artwork::priceRed;

std::vector<ui::NamedPicture> pictures();

/// A sheet was submitted or left unfinished, or a question has left a collection.
inline constexpr auto changedNotify = "PracticeChangedNotify";

} // namespace practice
