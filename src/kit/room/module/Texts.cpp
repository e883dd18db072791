/*
 * Text helpers that build a new string and leave their input alone, and a maker of random ids.
 */
#include "kit/room/module/Texts.h"

#include <random>

#include "kit/base/core/Bytes.h"

namespace {

bool startsWithHalf(std::string_view text, uint8_t lowest, uint8_t highest) {
    const auto bytes = asBytes(text);
    // 0xED also starts ordinary characters, with a second byte below 0xA0, so both bytes have to
    // be looked at.
    return bytes.size() >= 2 && bytes[0] == 0xED && bytes[1] >= lowest && bytes[1] <= highest;
}

} // namespace

std::string ReplaceAll(std::string_view text, std::string_view old, std::string_view replacement) {
    std::string result;
    for (size_t at; (at = text.find(old)) != text.npos; text.remove_prefix(at + old.size()))
        result.append(text.substr(0, at)).append(replacement);
    return result.append(text);
}

std::string ReplaceSurrogates(std::string_view text, std::string_view replacement) {
    std::string result;
    while (!text.empty()) {
        const bool cut = text[0] == '\xED' && text.size() < 3;
        if (!cut && !startsWithHalf(text, 0xA0, 0xBF)) {
            result += text[0];
            text.remove_prefix(1);
            continue;
        }
        // cut is tested first, because substr(3) throws on a shorter text.
        const bool pair =
            !cut && startsWithHalf(text, 0xA0, 0xAF) && startsWithHalf(text.substr(3), 0xB0, 0xBF);
        result += replacement;
        // Six bytes of a pair give one replacement. A pair whose last byte is missing has five,
        // and min keeps the step inside the text.
        text.remove_prefix(std::min<size_t>(pair ? 6 : 3, text.size()));
    }
    return result;
}

std::string NewUuid() {
    std::random_device random;
    // The fixed 4 marks a random UUID, and y may only become 8, 9, a or b, which marks the
    // standard layout.
    std::string uuid = "xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx";
    for (char& digit : uuid) {
        if (digit == 'x') digit = "0123456789abcdef"[random() % 16];
        if (digit == 'y') digit = "89ab"[random() % 4];
    }
    return uuid;
}
