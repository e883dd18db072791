#pragma once

#include <string>

/// Empties the directory and, if asked, removes it. No link is followed: those inside are removed,
/// and a path that is one is refused.
int RemoveDirectoryTree(const std::string& path, bool removeSelf);
