#pragma once

#include <optional>
#include <string>
#include <string_view>

/// The path of a name from outside below a folder; nothing for absolute names, ".." and NUL.
std::optional<std::string> safeJoin(std::string_view folder, std::string_view name);

/// Whether a name from outside, such as an id, can be one file or folder inside another.
bool isPathComponent(std::string_view name);
