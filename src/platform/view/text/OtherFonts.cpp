#include "platform/view/text/OtherFonts.h"

#include <QRegularExpression>
#include <algorithm>

namespace ui {
namespace {

bool isQuotationMark(QChar character) { return u'‘' <= character && character <= u'”'; }
bool isChinese(QChar character) { return character >= QChar(0x2e80) && !character.isSurrogate(); }
bool isLatin(QChar character) { return character.isLetter() && !isChinese(character); }

/// Quotation marks are as wide as Chinese characters in the Chinese font, and fit English in the
/// Korean one. Those of a paragraph are Chinese when one of them touches Chinese; an apostrophe
/// never is.
void narrowEnglishMarks(const QString& text, QList<QTextLayout::FormatRange>& formats) {
    QTextCharFormat narrow;
    narrow.setFontFamilies({"Noto Sans CJK KR"});
    const auto at = [&](int position) {
        return 0 <= position && position < text.size() ? text[position] : QChar(' ');
    };
    QList<QTextLayout::FormatRange> marks;
    bool areChinese = false;
    for (int i = 0; i <= text.size(); ++i) {
        if (i == text.size() || text[i] == QChar::LineSeparator) {
            if (!areChinese) formats += marks;
            marks.clear();
            areChinese = false;
        } else if (isQuotationMark(text[i])) {
            const bool isApostrophe = isLatin(at(i - 1)) && isLatin(at(i + 1));
            (isApostrophe ? formats : marks).append({i, 1, narrow});
            areChinese |= isChinese(at(i - 1)) || isChinese(at(i + 1));
        }
    }
}

/// "☀", "1" and the like are signs of the Chinese font, and pictures when certain characters
/// follow. Qt would take some of these from other fonts, which breaks a picture into its signs.
void colorPictures(const QString& text, QList<QTextLayout::FormatRange>& formats) {
    static const QRegularExpression pictures(
        "[0-9#*]\\x{FE0F}?\\x{20E3}\\x{FE0F}?|(?![0-9#*])\\p{Emoji}"
        "(?:[\\x{FE0F}\\x{1F3FB}-\\x{1F3FF}\\x{E0020}-\\x{E007F}]|\\x{200D}\\p{Emoji})++");
    const auto makesPicture = [](QChar character) {
        return character == QChar(0xfe0f) || character == QChar(0x20e3) || character.isSurrogate();
    };
    if (std::ranges::none_of(text, makesPicture)) return;
    QTextCharFormat colored;
    colored.setFontFamilies({"Noto Color Emoji"});
    colored.setFontStyleStrategy(QFont::NoFontMerging);
    colored.setTextOutline(Qt::NoPen);
    for (const auto& picture : pictures.globalMatch(text))
        formats.append({int(picture.capturedStart()), int(picture.capturedLength()), colored});
}

} // namespace

QList<QTextLayout::FormatRange> otherFonts(const QString& text) {
    QList<QTextLayout::FormatRange> formats;
    narrowEnglishMarks(text, formats);
    colorPictures(text, formats);
    return formats;
}

} // namespace ui
