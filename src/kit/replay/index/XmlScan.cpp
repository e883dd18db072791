/*
 * Finds elements and attributes by searching the text, without building a tree. FindElement cuts
 * out one element with the help of findMarkup, GetAttribute reads from such a piece, and the
 * number functions convert what it gives. The views from FindElement point into the caller's text,
 * which must outlive them.
 */
#include "kit/replay/index/XmlScan.h"

#include <algorithm>
#include <charconv>

namespace {

constexpr auto none = std::string_view::npos;

size_t behind(std::string_view text, std::string_view wanted, size_t from) {
    const size_t at = findMarkup(text, wanted, from);
    return at == none ? none : at + wanted.size();
}

} // namespace

size_t findMarkup(std::string_view text, std::string_view wanted, size_t from) {
    size_t at = text.find(wanted, from);
    while (at != none) {
        // With a section from 0 whose end mark stands at 16, a hit at 9 is dropped and the search
        // goes on from 16. A section that never ends hides nothing.
        const size_t section = text.substr(0, at).find("<![CDATA[", from);
        if (section == none) break;
        from = text.find("]]>", section);
        if (from == none) break;
        if (at < from) at = text.find(wanted, from);
    }
    return at;
}

std::optional<std::string_view> FindElement(std::string_view text, size_t& position,
                                            std::string_view name, ElementEnd end) {
    const std::string opening = std::string("<").append(name);
    const size_t start = findMarkup(text, opening, position);
    if (start == none) return {};

    size_t stop = none;
    if (end != ElementEnd::SelfClosed) {
        // Keeps the end tag of a later element from closing this one.
        const size_t limit =
            end == ElementEnd::Either ? findMarkup(text, opening, start + 1) : none;
        stop = behind(text.substr(0, limit), std::string("</").append(name) + ">", start);
    }
    if (stop == none && end != ElementEnd::Closed) stop = behind(text, "/>", start);
    if (stop == none) return {};
    position = stop;
    return text.substr(start, stop - start);
}

std::optional<std::string_view> GetAttribute(std::string_view tag, std::string_view name) {
    for (size_t at = tag.find(name); at != none; at = tag.find(name, at + 1)) {
        const size_t next = tag.find_first_not_of(' ', at + name.size());
        // Passes chance hits, such as "id" within "video".
        if (next == none || tag[next] != '=') continue;
        return quotedText(tag, next);
    }
    return {};
}

// The C function isn't used: its decimal point depends on the user's language.
double decimalOf(std::string_view text) {
    // std::from_chars accepts neither leading spaces nor a plus sign.
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n+"), text.size()));
    double value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

uint32_t wholeMilliseconds(double milliseconds) {
    // NaN fails the comparison and gives 0. The limit comes before the cast, which is undefined
    // for values out of range.
    return milliseconds > 0 ? static_cast<uint32_t>(std::min<double>(milliseconds, UINT32_MAX)) : 0;
}
