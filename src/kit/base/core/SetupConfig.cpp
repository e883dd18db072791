#include "kit/base/core/SetupConfig.h"

#include <strings.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string_view>

namespace {

std::string_view trimmed(std::string_view text) {
    constexpr std::string_view blanks = " \t\r\n";
    const size_t first = text.find_first_not_of(blanks);
    if (first == std::string_view::npos) return {};
    return text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

std::string_view unquoted(std::string_view text) {
    text = trimmed(text);
    if (text.ends_with(';')) text = trimmed(text.substr(0, text.size() - 1));
    if (text.size() < 2 || text.front() != text.back()) return text;
    if (text.front() != '"' && text.front() != '\'') return text;
    return trimmed(text.substr(1, text.size() - 2));
}

bool sameWord(std::string_view a, std::string_view b) {
    return a.size() == b.size() && strncasecmp(a.data(), b.data(), a.size()) == 0;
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
            if (inside) break;
            inside = sameWord(trimmed(line.substr(1, line.find(']') - 1)), section);
            continue;
        }
        const size_t equals = line.find('=');
        if (!inside || equals == std::string_view::npos) continue;
        if (sameWord(trimmed(line.substr(0, equals)), key))
            return std::string(unquoted(line.substr(equals + 1)));
    }
    return otherwise;
}
