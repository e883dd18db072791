#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

/// 0 for what isn't there or is no file.
uint64_t fileSize(const std::string& path);

std::optional<std::string> readWholeFile(const std::string& path);

/// Makes the folders on the way. The file is whole or as it was, whenever the process ends.
bool writeWholeFile(const std::string& path, std::string_view bytes);

void makeFoldersFor(const std::string& path);
