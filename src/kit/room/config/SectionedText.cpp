/*
 * Splits a text into entries under a pair of section and key, both folded to small letters when
 * stored and again when looked up. WithoutPasswords recognises keys with the same helper, so it
 * blanks a value however its key is capitalised.
 */
#include "kit/room/config/SectionedText.h"

#include "kit/base/core/TextUtil.h"

namespace {

// Changes ASCII letters only; other bytes, such as those of UTF-8 characters, stay as they are.
std::string folded(std::string_view text) {
    std::string small(text);
    for (char& letter : small)
        if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
    return small;
}

/// Empty for a line that is no entry.
std::string keyOf(std::string_view line) {
    const size_t sign = line.find('=');
    return sign == line.npos ? std::string() : folded(trimBlanks(line.substr(0, sign)));
}

} // namespace

SectionedText::SectionedText(std::string_view text) {
    std::string section;
    while (!text.empty()) {
        const std::string_view line = takeLine(text);
        if (line.size() > 2 && line.starts_with('[') && line.ends_with(']')) {
            section = folded(line.substr(1, line.size() - 2));
        } else if (const std::string key = keyOf(line); !key.empty()) {
            // Splits at the first sign only, so "url=a?b=c" has the value "a?b=c". try_emplace
            // leaves an earlier value in place.
            values_.try_emplace({section, key}, trimBlanks(line.substr(line.find('=') + 1)));
        }
    }
}

std::string SectionedText::Get(std::string_view section, std::string_view key) const {
    const auto found = values_.find({folded(section), folded(key)});
    return found == values_.end() ? std::string() : found->second;
}

uint64_t SectionedText::GetNumber(std::string_view section, std::string_view key) const {
    return leadingUnsigned(Get(section, key));
}

std::string SectionedText::WithoutPasswords(std::string_view text) {
    std::string shown;
    while (!text.empty()) {
        const std::string_view line = takeLine(text);
        // "HostPassword=abc" is shown as "HostPassword=".
        shown += keyOf(line).ends_with("password") ? line.substr(0, line.find('=') + 1) : line;
        shown += '\n';
    }
    return shown;
}
