#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

/// Lines of "key=value" below "[section]" lines, as launch texts and upgrade descriptions have
/// them. The case of sections and keys doesn't count; of two equal keys the first does.
class SectionedText {
public:
    explicit SectionedText(std::string_view text);

    /// What stands before any section line is in the one with the empty name.
    std::string Get(std::string_view section, std::string_view key) const;
    uint64_t GetNumber(std::string_view section, std::string_view key) const; // of leading digits

    /// The text without the values of the keys that end in "password".
    static std::string WithoutPasswords(std::string_view text);

private:
    std::map<std::pair<std::string, std::string>, std::string> values_;
};
