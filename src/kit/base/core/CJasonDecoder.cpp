/*
 * Scans a flat JSON reply from left to right, without checking its grammar. Parse seeks a quoted
 * key, its colon and the first character of the value; valueAt picks the end mark by that
 * character and says where the search goes on. A text that starts with "[" goes to ParseArray,
 * which cuts it into texts of objects. Both add to what earlier calls left and answer 0 even when
 * they stop early.
 */
#include "kit/base/core/CJasonDecoder.h"

#include <algorithm>

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/TextUtil.h"

namespace {

constexpr auto npos = std::string_view::npos;

struct Value {
    std::string_view text;
    size_t next; // where the next key is sought, npos behind the last value
};

// A value without its end mark is the last one: it runs up to the closing brace of the reply.
Value valueUpTo(std::string_view mark, std::string_view text, size_t begin) {
    const size_t end = text.find(mark, begin);
    if (end != npos) return {text.substr(begin, end - begin), end + 1};
    // In {"a":12} the value begins at 5 of 8 characters, so substr(5, 7 - 5) gives 12. When an
    // opening quote ends the text, begin equals the size, and without max the length would wrap
    // around.
    return {text.substr(begin, std::max(text.size() - 1, begin) - begin), npos};
}

Value valueAt(size_t at, std::string_view text) {
    switch (text[at]) {
        case '"':
            return valueUpTo("\"", text, at + 1);
        case '[':
            return valueUpTo("]", text, at);
        case '{':
            return valueUpTo("}}", text, at);
        default:
            return valueUpTo(",", text, at);
    }
}

} // namespace

int CJasonDecoder::Parse(std::string_view text) {
    size_t at = text.find_first_not_of(' ');
    if (at == npos) return 0;
    if (text[at] == '[') return ParseArray(text);

    while (at != npos) {
        const size_t key = text.find('"', at);
        if (key == npos) break;
        const size_t keyEnd = text.find('"', key + 1);
        if (keyEnd == npos) break;
        const size_t colon = text.find(':', keyEnd);
        if (colon == npos) break;
        const size_t begin = text.find_first_not_of(' ', colon + 1);
        if (begin == npos) break;

        const Value value = valueAt(begin, text);
        const std::string name(text.substr(key + 1, keyEnd - key - 1));
        // Replies hold what is nobody else's business, so the log gets no values.
        logInfo("CJasonDecoder::Parse,key=", name);
        values_[name] = UnescapeValue(value.text);
        at = value.next;
    }
    return 0;
}

int CJasonDecoder::ParseArray(std::string_view text) {
    for (size_t at = 0;;) {
        const size_t begin = text.find('{', at);
        const size_t end = begin == npos ? npos : text.find('}', begin);
        if (end == npos) return 0;
        // The braces stay in the element, as Parse takes the last character for the closing one.
        elements_.emplace_back(text.substr(begin, end + 1 - begin));
        at = end + 1;
    }
}

int CJasonDecoder::GetUInt32(const std::string& key, uint32_t& value) const {
    const auto found = values_.find(key);
    if (found != values_.end()) value = static_cast<uint32_t>(leadingNumber(found->second));
    return 0;
}

std::string CJasonDecoder::UnescapeValue(std::string_view text) {
    // The two texts pair up by position: n is at 5 in marks, and the line feed is at 5 in
    // meanings.
    static constexpr std::string_view marks = "\"/\\bfnrt", meanings = "\"/\\\b\f\n\r\t";
    std::string result;
    for (size_t at = 0; at < text.size(); ++at) {
        const size_t escape =
            text[at] == '\\' && at + 1 < text.size() ? marks.find(text[at + 1]) : npos;
        // An unknown escape and a backslash at the very end stay as they are.
        if (escape == npos) {
            result += text[at];
        } else {
            result += meanings[escape];
            ++at;
        }
    }
    return result;
}
