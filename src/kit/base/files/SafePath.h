#pragma once

#include <optional>
#include <string>
#include <string_view>

/// The path of a name from outside below a folder; nothing for absolute names, ".." and NUL.
std::optional<std::string> safeJoin(std::string_view folder, std::string_view name);
