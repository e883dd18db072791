#pragma once

#include <functional>

#include "platform/view/pictures/ImageView.h"

/// Runs the action at each tap on the picture, in place of the one it had.
void addImageClick(ui::ImageView& picture, std::function<void(ui::ImageView&)> action);
