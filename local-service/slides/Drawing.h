#pragma once

#include <filesystem>
#include <string>

namespace slides {

/// Makes a SWF page of a drawing in a small part of SVG; throws for what it can't read.
///
/// - rect (with rx), circle, path (M, L, H, V, Q and Z), image (JPEG), text on one line;
/// - g, which may be translated, and with an id becomes a clip that effects can name;
/// - colours as #rrggbb, fill-opacity, and linearGradient in the page's own coordinates.
std::string pageFromDrawing(const std::filesystem::path& drawing);

} // namespace slides
