/*
 * Joins a folder and a relative name after checking the name as text.
 */
#include "kit/base/files/SafePath.h"

std::optional<std::string> safeJoin(std::string_view folder, std::string_view name) {
    if (name.empty() || name.starts_with('/') || name.find('\0') != name.npos) return std::nullopt;
    const std::string below = std::string("/").append(name);
    // With a slash at both ends one search finds ".." in any place: "a/.." becomes "/a/../" and is
    // refused, while "a..b" passes.
    if ((below + '/').find("/../") != name.npos) return std::nullopt;
    if (folder.ends_with('/')) folder.remove_suffix(1);
    return std::string(folder) + below;
}
