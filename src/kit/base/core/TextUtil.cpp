/*
 * Turns bytes into hex, Base64, percent-escaped and XML-escaped text, and picks lines, numbers,
 * quoted values and XML pieces out of text by plain searches. The functions share no state. Those
 * that return a string_view point into the caller's text, which must outlive the result.
 * xmlElement and xmlAttribute wrap the searches that return result codes and turn a failure into
 * an empty string.
 */
#include "kit/base/core/TextUtil.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>

#include "kit/base/core/OpenSsl.h"
#include "kit/base/core/ResultCodes.h"

namespace {

constexpr char upperHex[] = "0123456789ABCDEF";
constexpr char lowerHex[] = "0123456789abcdef";

// The cast matters: std::isspace is undefined for negative values, which a char from 0x80 up may
// be.
bool isSpace(char c) { return std::isspace(static_cast<unsigned char>(c)); }

bool sameLetter(unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); }

// Writes each byte that is neither an ASCII letter or digit nor among the marks as "%" and two
// capital hex digits: 0xE4 becomes "%E4".
std::string encodeAllBut(std::string_view bytes, std::string_view marks) {
    std::string text;
    for (const char c : bytes) {
        const auto byte = static_cast<unsigned char>(c);
        // The test for 0x80 comes first, so that no locale can let a byte of a UTF-8 sequence pass
        // as a letter.
        if ((byte < 0x80 && std::isalnum(byte)) || marks.find(c) != marks.npos) text += c;
        else text += {'%', upperHex[byte >> 4], upperHex[byte & 15]};
    }
    return text;
}

std::string tagged(std::string_view open, std::string_view tag, std::string_view close = {}) {
    return std::string(open).append(tag).append(close);
}

} // namespace

// Empty instead of 16 bytes when OpenSSL can't be loaded; MD5Hex is then empty as well.
std::string MD5Bytes(std::string_view bytes) {
    if (!loadLibrary<OpenSsl>()) return {};
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned length = 0;
    ssl().EVP_Digest(bytes.data(), bytes.size(), digest, &length, ssl().EVP_md5(), nullptr);
    return {reinterpret_cast<char*>(digest), length};
}

std::string hexText(std::string_view bytes) {
    std::string text;
    for (const unsigned char byte : bytes) {
        text += lowerHex[byte >> 4];
        text += lowerHex[byte & 15];
    }
    return text;
}

std::string MD5Hex(std::string_view bytes) { return hexText(MD5Bytes(bytes)); }

std::string Base64Encode(std::string_view bytes) {
    if (!loadLibrary<OpenSsl>()) return {};
    // Each started group of 3 bytes takes 4 characters: 4 bytes give (4 + 2) / 3 * 4 = 8.
    std::string text((bytes.size() + 2) / 3 * 4, '\0'); // OpenSSL's final 0 goes over ours
    ssl().EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()),
                          reinterpret_cast<const unsigned char*>(bytes.data()),
                          static_cast<int>(bytes.size()));
    return text;
}

std::string Base64Decode(std::string_view text) {
    constexpr std::string_view alphabet =
        "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    // For a text of blanks only the search gives npos, which min turns into the size: removing
    // more than that is undefined.
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    std::string bytes;
    uint32_t bits = 0;
    int held = 0;
    // Each character adds 6 bits, and a byte leaves as soon as 8 are held. "TWE=" holds 6, then 12
    // and gives "M", keeps 4, then holds 10 and gives "a"; "=" ends the loop and the last 2 bits
    // are dropped. Bits already used move up and are cut off by the cast to char.
    for (const char c : text.substr(0, text.find_first_not_of(alphabet))) {
        bits = bits << 6 | alphabet.find(c);
        held += 6;
        if (held < 8) continue;
        held -= 8;
        bytes += static_cast<char>(bits >> held);
    }
    return bytes;
}

std::string UrlEncode(std::string_view bytes) {
    // The blank is let through here and replaced afterwards. A "+" in the input has become "%2B"
    // by then, so the two stay distinct.
    std::string text = encodeAllBut(bytes, "*-._ ");
    std::ranges::replace(text, ' ', '+');
    return text;
}

std::string percentEncode(std::string_view bytes, std::string_view keep) {
    return encodeAllBut(bytes, std::string("-._~").append(keep));
}

std::string_view cutUtf8(std::string_view text, size_t limit) {
    if (text.size() <= limit) return text;
    // Going back at most 3 bytes keeps malformed text, a long run of continuation bytes, from
    // being cut away entirely. The min keeps the subtraction from wrapping below 0. The loop looks
    // at the first byte that would be cut off: with the bytes 61 C3 A9 and a limit of 2, A9
    // continues a character, so the cut moves to 1, before C3.
    const size_t earliest = limit - std::min<size_t>(limit, 3); // a character has 4 bytes at most
    while (limit > earliest && (text[limit] & 0xc0) == 0x80) --limit;
    return text.substr(0, limit);
}

std::string xmlEscape(std::string_view text) {
    std::string escaped;
    for (const char c : text) {
        switch (c) {
            case '&':
                escaped += "&amp;";
                break;
            case '<':
                escaped += "&lt;";
                break;
            case '>':
                escaped += "&gt;";
                break;
            case '"':
                escaped += "&quot;";
                break;
            case '\'':
                escaped += "&apos;";
                break;
            default:
                escaped += c;
        }
    }
    return escaped;
}

std::string xmlCData(std::string_view text) {
    std::string sections = "<![CDATA[";
    // Cuts each "]]>" behind its brackets, so that neither section contains the whole mark:
    // "a]]>b" is spread over one section with "a]]" and one with ">b".
    for (size_t end; (end = text.find("]]>")) != text.npos; text.remove_prefix(end + 2))
        sections.append(text.substr(0, end + 2)).append("]]><![CDATA[");
    return sections.append(text).append("]]>");
}

std::string_view trimBlanks(std::string_view text, std::string_view blanks) {
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    // When nothing but blanks was there, npos + 1 wraps to 0 and the result is empty.
    return text.substr(0, text.find_last_not_of(blanks) + 1);
}

bool equalWithoutCase(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, sameLetter);
}

bool startsWithoutCase(std::string_view text, std::string_view start) {
    // A text shorter than the start is taken whole by substr, and then differs in length.
    return equalWithoutCase(text.substr(0, start.size()), start);
}

std::string_view takeLine(std::string_view& text) {
    std::string_view line = text.substr(0, text.find('\n'));
    // The last line may have no LF; min then keeps the removal within the text. An empty line also
    // gives an empty view, so a loop has to test the remaining text for its end, not the line.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
    return line;
}

int64_t leadingNumber(std::string_view text) {
    // The copy supplies the final 0 that strtoll needs and a view may lack. Leading white space
    // and a sign are accepted, and a number out of range becomes the nearest limit.
    return std::strtoll(std::string(text).c_str(), nullptr, 10);
}

uint64_t leadingUnsigned(std::string_view text) {
    // A minus sign is accepted here too and wraps: "-1" gives the largest value.
    return std::strtoull(std::string(text).c_str(), nullptr, 10);
}

size_t FindLastNoCase(std::string_view text, std::string_view pattern) {
    if (pattern.empty()) return std::string_view::npos;
    const auto found = std::ranges::find_end(text, pattern, sameLetter);
    return found.empty() ? std::string_view::npos : found.begin() - text.begin();
}

// The closing quote must be of the same kind as the opening one, so the other kind may stand
// inside. Empty quotes give an empty view, while missing or unclosed ones give no value.
std::optional<std::string_view> quotedText(std::string_view text, size_t from) {
    const size_t open = text.find_first_of("\"'", from);
    if (open == text.npos) return {};
    const size_t close = text.find(text[open], open + 1);
    if (close == text.npos) return {};
    return text.substr(open + 1, close - open - 1);
}

// On failure the position and the text stay as they were, so a caller can repeat the call until it
// fails to go through all matching elements.
int GetXmlElementText(std::string_view xml, size_t& position, std::string_view tag,
                      std::string& text, bool whole) {
    constexpr auto none = std::string_view::npos;
    const size_t start = xml.find(tagged("<", tag), position);
    if (start == none) return RESULT_FAILURE;
    const size_t openEnd = xml.find('>', start);
    if (openEnd == none) return RESULT_FAILURE;
    if (xml[openEnd - 1] == '/') {
        position = openEnd + 1;
        text = xml.substr(start, position - start);
        return RESULT_OK;
    }
    const std::string closing = tagged("</", tag, ">");
    const size_t contentEnd = xml.find(closing, openEnd);
    if (contentEnd == none) return RESULT_FAILURE;

    position = contentEnd + closing.size();
    // Counts the opening tag as the name and its two brackets, which is why it must have no
    // attributes when only the content is wanted.
    const size_t content = start + tagged("<", tag, ">").size();
    text = whole ? xml.substr(start, position - start) : xml.substr(content, contentEnd - content);
    return RESULT_OK;
}

int GetXmlValue(std::string_view text, std::string_view name, std::string& value) {
    constexpr auto none = std::string_view::npos;
    if (name.empty()) return RESULT_NOT_FOUND;
    // Goes on past places where the name is only part of a longer one: "id" is passed over in
    // "uuid=" for want of a blank before it, and in "idx=" because an "x" follows.
    for (size_t at = text.find(name); at != none; at = text.find(name, at + 1)) {
        const size_t end = at + name.size();
        // The test for the end of the text also guards the reads of text[end] below.
        if (at == 0 || text[at - 1] != ' ' || end == text.size()) continue;
        if (text[end] != '=' && !isSpace(text[end])) continue;

        const auto quoted = quotedText(text, end);
        if (!quoted) return RESULT_NOT_FOUND;
        value = *quoted;
        return RESULT_OK;
    }
    return RESULT_NOT_FOUND;
}

std::string xmlElement(std::string_view xml, std::string_view tag) {
    size_t position = 0;
    std::string element;
    return GetXmlElementText(xml, position, tag, element, true) == RESULT_OK ? element : "";
}

// An attribute with an empty value looks like a missing one here; the result of GetXmlValue tells
// them apart.
std::string xmlAttribute(std::string_view element, std::string_view name) {
    std::string value;
    return GetXmlValue(element, name, value) == RESULT_OK ? value : "";
}
