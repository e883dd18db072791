#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

/// Reads the short JSON replies of the web service into pairs of texts. It scans rather than
/// parses: nested objects and arrays stay text, which another decoder may read, and what it
/// can't read is left out.
class CJasonDecoder {
public:
    [[nodiscard]] int Parse(std::string_view text);
    [[nodiscard]] int ParseArray(
        std::string_view text); // what Parse does with a text that starts with "["

    /// Leaves `value` alone when the key is absent; a text that is no number counts as 0.
    int GetUInt32(const std::string& key, uint32_t& value) const;

    const std::map<std::string, std::string>& values() const { return values_; }
    /// The objects of a reply that is an array, as they stand there.
    const std::vector<std::string>& elements() const { return elements_; }

    static std::string UnescapeValue(std::string_view text);

private:
    std::map<std::string, std::string> values_;
    std::vector<std::string> elements_;
};
