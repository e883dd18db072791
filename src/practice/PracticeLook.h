#pragma once

#include <vector>

#include "app/views/PlainLook.h"
#include "platform/core/Notifications.h"

namespace practice {

using namespace plain;

inline const QColor rightGreen(52, 186, 120);
inline const QColor wrongRed = artwork::priceRed;

std::vector<ui::NamedPicture> pictures();

/// The service has heard that a sheet, named by its id, was submitted or left unfinished; or a
/// question has left a collection.
inline constexpr platform::Notification<QString> changedNotify{"PracticeChangedNotify"};
inline constexpr platform::Notification<QString> submittedNotify{"PracticeSubmittedNotify"};

} // namespace practice
