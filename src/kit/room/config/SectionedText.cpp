#include "kit/room/config/SectionedText.h"

#include <algorithm>
#include <vector>

namespace {

std::vector<std::string_view> linesOf(std::string_view text) {
    std::vector<std::string_view> lines;
    while (!text.empty()) {
        std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        if (line.ends_with('\r')) line.remove_suffix(1);
        lines.push_back(line);
    }
    return lines;
}

std::string_view withoutBlanks(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    return text.substr(0, text.find_last_not_of(" \t") + 1);
}

std::string folded(std::string_view text) {
    std::string small(text);
    for (char& letter : small)
        if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
    return small;
}

/// Empty for a line that is no entry.
std::string keyOf(std::string_view line) {
    const size_t sign = line.find('=');
    return sign == line.npos ? std::string() : folded(withoutBlanks(line.substr(0, sign)));
}

} // namespace

SectionedText::SectionedText(std::string_view text) {
    std::string section;
    for (const std::string_view line : linesOf(text)) {
        if (line.size() > 2 && line.starts_with('[') && line.ends_with(']')) {
            section = folded(line.substr(1, line.size() - 2));
        } else if (const std::string key = keyOf(line); !key.empty()) {
            values_.try_emplace({section, key}, withoutBlanks(line.substr(line.find('=') + 1)));
        }
    }
}

std::string SectionedText::Get(std::string_view section, std::string_view key) const {
    const auto found = values_.find({folded(section), folded(key)});
    return found == values_.end() ? std::string() : found->second;
}

uint64_t SectionedText::GetNumber(std::string_view section, std::string_view key) const {
    return std::strtoull(Get(section, key).c_str(), nullptr, 10);
}

std::string SectionedText::WithoutPasswords(std::string_view text) {
    std::string shown;
    for (const std::string_view line : linesOf(text)) {
        shown += keyOf(line).ends_with("password") ? line.substr(0, line.find('=') + 1) : line;
        shown += '\n';
    }
    return shown;
}
