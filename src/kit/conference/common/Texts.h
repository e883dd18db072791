#pragma once

#include <cstdint>
#include <string>
#include <string_view>

/// Safe as the value of a query field. Ordinary ids and addresses stay as they are.
std::string queryValue(std::string_view text);

/// What follows the "://", or all of it.
std::string withoutScheme(const std::string& address);

bool equalNoCase(std::string_view left, std::string_view right);

/// The decimal number with which the text starts, or 0.
int64_t leadingNumber(const std::string& text);

// Empty when it isn't there.
std::string xmlElement(std::string_view xml, std::string_view tag);
std::string xmlAttribute(std::string_view element, std::string_view name);
