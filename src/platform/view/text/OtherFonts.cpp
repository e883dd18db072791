#include "platform/view/text/OtherFonts.h"

#include <QTextBoundaryFinder>
#include <algorithm>
#include <span>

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

/// "☀" and the like are signs of the Chinese font, and pictures when a certain character follows.
/// Within a picture of several signs that character would keep them apart, so it goes to their end.
void colorPictures(QString& text, QList<QTextLayout::FormatRange>& formats) {
    static constexpr QChar asPicture(0xfe0f);
    if (!text.contains(asPicture)) return;
    QTextCharFormat colored;
    colored.setFontFamilies({"Noto Color Emoji"});
    colored.setTextOutline(Qt::NoPen);
    QTextBoundaryFinder pictures(QTextBoundaryFinder::Grapheme, text);
    for (qsizetype start = 0, end = 0; (end = pictures.toNextBoundary()) > 0; start = end) {
        const std::span picture(text.data() + start, text.data() + end);
        const auto isSign = [](QChar character) { return character != asPicture; };
        if (!std::ranges::stable_partition(picture, isSign).empty())
            formats.append({int(start), int(end - start), colored});
    }
}

} // namespace

QList<QTextLayout::FormatRange> otherFonts(QString& text) {
    QList<QTextLayout::FormatRange> formats;
    narrowEnglishMarks(text, formats);
    colorPictures(text, formats);
    return formats;
}

} // namespace ui
