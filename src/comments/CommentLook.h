#pragma once

#include <vector>

#include "platform/view/pictures/ImageView.h"

namespace comments {

std::vector<ui::NamedPicture> pictures();

/// Lets the picture at the address grow out of its thumbnail to fill the window.
void showLarge(const ui::ImageView& thumbnail, const QString& url);

} // namespace comments
