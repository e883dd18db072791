#pragma once

#include <string>

#include "kit/base/core/TextUtil.h"

/// Escapes a text for a query field's value. Ordinary ids and addresses stay as they are.
inline std::string queryValue(std::string_view text) { return percentEncode(text, ":/@,"); }

/// The address behind its "://", or all of it.
inline std::string withoutScheme(const std::string& address) {
    const size_t scheme = address.find("://");
    return scheme == std::string::npos ? address : address.substr(scheme + 3);
}
