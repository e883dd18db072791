/*
 * Small text helpers for addresses, numbers and XML, which answer a failed lookup with a plain
 * fallback instead of an error code.
 */
#include "kit/conference/common/Texts.h"

#include <algorithm>

#include "kit/base/core/ResultCodes.h"
#include "kit/base/core/TextUtil.h"

std::string queryValue(std::string_view text) { return percentEncode(text, ":/@,"); }

std::string withoutScheme(const std::string& address) {
    const size_t scheme = address.find("://");
    return scheme == std::string::npos ? address : address.substr(scheme + 3);
}

bool equalNoCase(std::string_view left, std::string_view right) {
    // The characters are taken as unsigned because std::tolower is undefined for negative values.
    return std::ranges::equal(left, right, [](unsigned char a, unsigned char b) {
        return std::tolower(a) == std::tolower(b);
    });
}

// "12ab" gives 12, and a number out of range ends at the limit of long long.
int64_t leadingNumber(const std::string& text) { return std::strtoll(text.c_str(), nullptr, 10); }

std::string xmlElement(std::string_view xml, std::string_view tag) {
    size_t position = 0;
    std::string element;
    return GetXmlElementText(xml, position, tag, element, true) == RESULT_OK ? element : "";
}

std::string xmlAttribute(std::string_view element, std::string_view name) {
    std::string value;
    return GetXmlValue(element, name, value) == RESULT_OK ? value : "";
}
