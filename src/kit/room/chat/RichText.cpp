/*
 * Brings rich text into the form of one span. A text that begins as a span passes unchanged, a
 * font element has its style values picked out and rewritten, and the rest is wrapped in a span of
 * default style. The work is done by searching for literal marks, without a parser.
 */
#include "kit/room/chat/RichText.h"

#include <algorithm>
#include <cstdio>

#include "kit/base/core/TextUtil.h"

namespace {

constexpr size_t none = std::string_view::npos;

std::string plainSpan(std::string_view text) {
    return R"(<SPAN style="FONT-SIZE: 10pt; FONT-WEIGHT: normal; COLOR: #000000; FONT-STYLE: normal">)" +
           std::string(text) + "</SPAN>";
}

// Takes what lies between the key and the next semicolon, or up to the end if there is none. From
// font-size:12pt;color:red the key font-size: gives 12pt and color: gives red. A missing key gives
// an empty value.
std::string GetStyleValue(std::string_view style, std::string_view key) {
    const size_t start = style.find(key);
    if (start == none) return {};
    style.remove_prefix(start + key.size());
    return std::string(style.substr(0, style.find(';')));
}

// Turns rgb(255,0,300) into #FF00FF, as 300 is clamped to 255. A color without parentheses and two
// commas, such as red or #336699, is returned as it came.
std::string RgbToHex(const std::string& color) {
    const size_t open = color.find('(');
    const size_t first = color.find(',');
    const size_t second = first == none ? none : color.find(',', first + 1);
    if (open == none || second == none || color.find(')') == none) return color;

    const auto numberBehind = [&](size_t mark) {
        return static_cast<uint8_t>(std::clamp(leadingNumber(&color[mark + 1]), 0L, 255L));
    };
    // Room for the hash, six digits and the final zero; the cast to uint8_t keeps each number at
    // two digits.
    char hex[8];
    std::snprintf(hex, sizeof hex, "#%02X%02X%02X", numberBehind(open), numberBehind(first),
                  numberBehind(second));
    return hex;
}

std::string StyleToSpan(std::string_view style) {
    return "<SPAN style=\"FONT-SIZE:" + GetStyleValue(style, "font-size:") +
           "; FONT-WEIGHT:" + GetStyleValue(style, "font-weight:") +
           "; COLOR:" + RgbToHex(GetStyleValue(style, "color:")) +
           "; FONT-STYLE:" + GetStyleValue(style, "font-style:") + ";\">";
}

std::string fontToSpan(std::string_view text) {
    constexpr std::string_view styleMark = "style=\"";
    constexpr std::string_view tagEnd = "\">";
    constexpr std::string_view closingTag = "</font>";

    const size_t styleEnd = text.find(tagEnd);
    // Searched within the opening tag alone, so that a style further inside the text is not taken
    // for this one.
    const size_t mark = text.substr(0, styleEnd).find(styleMark);
    if (styleEnd == none || mark == none) return plainSpan(" ");

    const std::string_view style = text.substr(0, styleEnd).substr(mark + styleMark.size());
    std::string_view inner = text.substr(styleEnd + tagEnd.size());
    if (inner.size() >= closingTag.size()) inner.remove_suffix(closingTag.size());
    return StyleToSpan(style) + std::string(inner) + "</SPAN>";
}

} // namespace

std::string NormalizeRichText(std::string_view text) {
    // The marks tested below are five characters long, so a text of that length or less has no
    // content behind one.
    if (text.size() <= 5) return plainSpan(text);
    if (startsWithoutCase(text, "<span")) return std::string(text);
    return startsWithoutCase(text, "<font") ? fontToSpan(text) : plainSpan(text);
}
