/*
 * Looks up one value in a text file of sections and key=value lines. SetupConfigGet opens and
 * reads the file anew at each call, so an edit counts from the next one, whereas GetHomeDir keeps
 * the directory it found first. When the file, the section or the key is missing, the caller's
 * default comes back.
 */
#include "kit/base/core/SetupConfig.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string_view>

#include "kit/base/core/TextUtil.h"

namespace {

std::string_view trimmed(std::string_view text) { return trimBlanks(text, " \t\r"); }

std::string_view unquoted(std::string_view text) {
    text = trimmed(text);
    if (text.ends_with(';')) text = trimmed(text.substr(0, text.size() - 1));
    // A single quote mark is both front and back, so the size is checked first.
    if (text.size() < 2 || text.front() != text.back()) return text;
    if (text.front() != '"' && text.front() != '\'') return text;
    return trimmed(text.substr(1, text.size() - 2));
}

std::string withoutLastSlash(std::string path) {
    if (path.ends_with('/')) path.pop_back();
    return path;
}

std::string setupFile() {
    std::string path = withoutLastSlash(GetHomeDir()) + "/conf/setup.cfg";
    std::error_code error;
    if (std::filesystem::exists(path, error)) return path;
    const char* other = std::getenv("OV_RUN_HOME");
    // This path isn't checked: a file that can't be opened gives no lines.
    return other ? withoutLastSlash(other) + "/conf/setup.cfg" : path;
}

} // namespace

const std::string& GetHomeDir() {
    static const std::string directory = [] {
        const char* home = std::getenv("HOME");
        std::error_code error;
        const bool exists = home && std::filesystem::exists(home, error);
        return exists ? withoutLastSlash(home) : std::string("/tmp");
    }();
    return directory;
}

std::string SetupConfigGet(const std::string& section, const std::string& key,
                           const std::string& otherwise) {
    std::ifstream file(setupFile());
    bool inside = false;
    for (std::string text; std::getline(file, text);) {
        const std::string_view line = trimmed(text);
        if (line.starts_with('#')) continue;
        if (line.starts_with('[')) {
            // The next header ends the search, so only the first section of that name counts.
            if (inside) break;
            // In [net] the bracket is at 4, which leaves 3 characters from 1 on.
            inside = equalWithoutCase(trimmed(line.substr(1, line.find(']') - 1)), section);
            continue;
        }
        // The first = divides the line: a=b=c gives the value b=c.
        const size_t equals = line.find('=');
        if (!inside || equals == std::string_view::npos) continue;
        if (equalWithoutCase(trimmed(line.substr(0, equals)), key))
            return std::string(unquoted(line.substr(equals + 1)));
    }
    return otherwise;
}
