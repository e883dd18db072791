#pragma once

#include <vector>

#include "platform/view/screens/Dialogs.h"
#include "ui/Artwork.h"

namespace live {

inline const QColor smoke = ui::rgb(60, 60, 60, 0.45); // behind white signs on video and slides

inline const QString weakNetwork = "当前网络不给力，正在尝试重新连接...";

std::vector<ui::NamedPicture> pictures(); // those of the replay's bar are the lesson player's

/// The student's text for a key; the key itself where there is none.
QString localized(const QString& key);
ui::Alert notice(const QString& key); // the key's text, and a button that only closes it

} // namespace live
