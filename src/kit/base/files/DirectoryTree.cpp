#include "kit/base/files/DirectoryTree.h"

#include <filesystem>

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/ResultCodes.h"

int RemoveDirectoryTree(const std::string& path, bool removeSelf) {
    if (path.empty()) return assertFailed("strPath.length() > 0", RESULT_INVALID_ARGUMENT);
    std::error_code error;
    // A slash at the end would make the system follow a link.
    if (std::filesystem::is_symlink(path.substr(0, path.find_last_not_of('/') + 1), error))
        return RESULT_INVALID_ARGUMENT;
    std::filesystem::directory_iterator entry(path, error);
    if (error) return RESULT_INVALID_ARGUMENT;
    std::error_code ignored; // what can't be removed stays
    for (; entry != std::filesystem::directory_iterator(); entry.increment(error))
        std::filesystem::remove_all(entry->path(), ignored);
    if (removeSelf) std::filesystem::remove(path, ignored);
    return RESULT_OK;
}
