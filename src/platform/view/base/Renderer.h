#pragma once

namespace ui {

/// Whether the window is drawn by Qt's software renderer, which paints only what has changed.
/// Without a graphics card OpenGL is imitated by the processor, every pixel of every frame.
bool drawsInSoftware();

} // namespace ui
