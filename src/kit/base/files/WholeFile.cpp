/*
 * Reads and writes files in one go. Writing fills a neighbour with ".part" at the end of its name
 * and renames it over the target as the last step, so a reader finds the old bytes or the new
 * ones.
 */
#include "kit/base/files/WholeFile.h"

#include <cerrno>
#include <cstdio>
#include <filesystem>

uint64_t fileSize(const std::string& path) {
    std::error_code error;
    const auto size = std::filesystem::file_size(path, error);
    return error ? 0 : size;
}

std::optional<std::string> readWholeFile(const std::string& path) {
    FILE* file = std::fopen(path.c_str(), "rbe");
    if (!file) return {};
    // A file that shrinks before the read yields nothing; bytes beyond this size are left out.
    std::string bytes(fileSize(path), '\0');
    const bool whole = std::fread(bytes.data(), 1, bytes.size(), file) == bytes.size();
    std::fclose(file);
    if (!whole) return {};
    return bytes;
}

bool writeWholeFile(const std::string& path, std::string_view bytes) {
    if (path.empty()) return false;
    makeFoldersFor(path);
    const std::string unfinished = path + ".part";
    FILE* file = std::fopen(unfinished.c_str(), "wbe");
    if (!file) return false;
    const bool written =
        bytes.empty() || std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
    // fclose writes out what stdio still holds and can fail, so the rename waits for its result.
    if (std::fclose(file) == 0 && written && std::rename(unfinished.c_str(), path.c_str()) == 0)
        return true;
    // remove can change errno, so the value is kept across it.
    const int reason = errno; // callers log it
    std::remove(unfinished.c_str());
    errno = reason;
    return false;
}

// For "a/b/c.txt" this makes "a" and "a/b"; for "c.txt" the parent is empty and nothing is made.
void makeFoldersFor(const std::string& path) {
    std::error_code ignored; // opening the file fails then
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);
}
