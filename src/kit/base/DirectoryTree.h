#pragma once

#include <string>

/// Empties the directory and, if asked, removes it. Links are removed, not followed.
int RemoveDirectoryTree(const std::string& path, bool removeSelf);
