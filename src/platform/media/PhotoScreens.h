#pragma once

#include <QImage>
#include <functional>

#include "platform/view/screens/Screen.h"

namespace ui {

// The system's own screens for a picture, to be presented. Each tells once, with a null picture
// when the student changed her mind; whoever presented it then dismisses it.

using PictureTaken = std::function<void(const QImage&)>;

ScreenRef photoAlbumScreen(PictureTaken done);
ScreenRef cameraScreen(PictureTaken done);

} // namespace ui
