#pragma once

#include "platform/core/PlanarPicture.h"

/// One decoded picture of a user's video. It may be kept.
using OVVideoFrame = platform::PlanarPicture;
