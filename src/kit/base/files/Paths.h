#pragma once

#include <string>
#include <string_view>

// For paths and addresses alike.

/// The path up to and with its last "/"; empty when it has none.
inline std::string folderOf(std::string_view path) {
    return std::string(path.substr(0, path.rfind('/') + 1));
}

inline std::string nameOf(std::string_view path) {
    return std::string(path.substr(path.rfind('/') + 1));
}

inline std::string withSlash(std::string folder) {
    if (!folder.ends_with('/')) folder += '/';
    return folder;
}
