#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "kit/base/core/TextUtil.h"

// Indexes are not always well-formed XML, so they are searched as text. The writers of records rely
// on these rules, which makes them a part of the format.

/// The next occurrence that isn't inside a CDATA section, where students' own words stand.
size_t findMarkup(std::string_view text, std::string_view wanted, size_t from);

enum class ElementEnd {
    SelfClosed, // the first "/>"
    Closed,     // its end tag
    Either      // its end tag, unless another such element begins before that
};

/// The next element whose name begins with the given one. The position moves behind it.
std::optional<std::string_view> FindElement(std::string_view text, size_t& position,
                                            std::string_view name, ElementEnd end);

/// The value of the first attribute whose name ends with the given one, as it is written.
std::optional<std::string_view> GetAttribute(std::string_view tag, std::string_view name);

/// Text that is no number reads as 0.
double decimalOf(std::string_view text);
/// Cuts the fraction off, and what a time can't hold.
uint32_t wholeMilliseconds(double milliseconds);

/// The attributes of one element. Absent ones are empty or 0.
struct Attributes {
    std::string_view tag;

    bool Has(std::string_view name) const { return GetAttribute(tag, name).has_value(); }
    std::string Text(std::string_view name) const { return std::string(Value(name)); }
    uint32_t Integer(std::string_view name, uint32_t absent = 0) const {
        const auto value = GetAttribute(tag, name);
        return value ? static_cast<uint32_t>(leadingNumber(*value)) : absent;
    }
    /// Seconds become milliseconds.
    uint32_t Time(std::string_view name) const {
        return wholeMilliseconds(decimalOf(Value(name)) * 1000);
    }
    /// Time() in single precision, as the times of media are written.
    uint32_t MediaTime(std::string_view name) const {
        return wholeMilliseconds(static_cast<float>(decimalOf(Value(name))) * 1000.0f);
    }
    std::string_view Value(std::string_view name) const {
        return GetAttribute(tag, name).value_or("");
    }
};
