#pragma once

#include <string>

#include "kit/base/core/TextUtil.h"

/// Safe as the value of a query field. Ordinary ids and addresses stay as they are.
inline std::string queryValue(std::string_view text) { return percentEncode(text, ":/@,"); }

/// What follows the "://", or all of it.
inline std::string withoutScheme(const std::string& address) {
    const size_t scheme = address.find("://");
    return scheme == std::string::npos ? address : address.substr(scheme + 3);
}
