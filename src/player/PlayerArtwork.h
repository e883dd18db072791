/*
 * Offers the player's pictures by name, each with size and painter.
 */
#pragma once

#include "platform/view/pictures/Image.h"

std::vector<ui::NamedPicture> playerPictures();
