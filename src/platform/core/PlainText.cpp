/*
 * Cleans text in two ways: one removes unseen characters and so shortens it, the other replaces
 * them one for one, which keeps its length.
 */
#include "platform/core/PlainText.h"

#include <QRegularExpression>

namespace platform {

QString onOneLine(QString text) {
    // Two marks join letters, and signs into one picture. Flags of regions end in tags.
    static const QRegularExpression unseen(
        "[\\p{Cc}\\p{Zl}\\p{Zp}\\x{FFFC}]|"
        "(?![\\x{200C}\\x{200D}\\x{E0020}-\\x{E007F}])\\p{Cf}");
    return text.remove(unseen);
}

QString withPlainBreaks(QString text) {
    for (auto character = text.begin(); character != text.end(); ++character) {
        const char16_t code = character->unicode();
        // In "a\r\nb" the \r becomes `nothing` and the \n stays: one break, still four characters.
        // This has to be tested before the range below, which would make \r a second break.
        const bool isFirstOfTwo =
            code == '\r' && character + 1 != text.end() && character[1] == '\n';
        if (isFirstOfTwo || code == QChar::ObjectReplacementCharacter) *character = nothing;
        else if (('\n' <= code && code <= '\r') || code == 0x85 || code == 0x2028 || code == 0x2029)
            *character = '\n';
        else if (code != '\t' && (code < ' ' || (0x7f <= code && code < 0xa0)))
            *character = nothing;
    }
    return text;
}

} // namespace platform
