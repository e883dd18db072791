#pragma once

#include <string>
#include <string_view>

std::string ReplaceAll(std::string_view text, std::string_view old, std::string_view replacement);

/// Some clients write a character beyond the basic plane as two halves of three bytes each, which
/// is no UTF-8. Such a pair, a lone half and a half that was cut each become the replacement.
std::string ReplaceSurrogates(std::string_view text, std::string_view replacement = "*");

std::string NewUuid(); // a random one, in 36 characters
