/*
 * Turns typed text into the rich text that is sent, and rich text into what is parsed, measured or
 * compared. The emoji lists are loaded from the bundle on first use and kept. Both transforms go
 * through `replaceImages`, which finds the emoji behind each image tag, so they agree on which
 * images count and differ only in what they put in their place.
 */
#include "live/chat/ChatMarkup.h"

#include <QPainter>
#include <QRegularExpression>
#include <functional>

#include "platform/core/Files.h"

namespace chat {
namespace {

EmojiList load(const QString& name) {
    // A list that can't be read becomes an empty one: its emoji are then unknown, but the chat
    // goes on.
    const auto entries =
        platform::readPropertyList(":/Tessel.bundle/" + name + ".plist").value_or(QVariantMap());
    EmojiList list;
    for (const auto& [key, value] : entries.asKeyValueRange()) list[key] = value.toString();
    return list;
}

QString replaceEach(const QString& text, const QRegularExpression& pattern,
                    const std::function<QString(const QString& found)>& replacement) {
    QString result;
    // The end of the last match. The text from there to the next match is copied as it is, and
    // replacements aren't searched again.
    qsizetype done = 0;
    for (const auto& match : pattern.globalMatch(text)) {
        result += text.mid(done, match.capturedStart() - done) + replacement(match.captured());
        done = match.capturedEnd();
    }
    return result + text.mid(done);
}

/// The file of the emoji that an image tag names, by its key or by its file; empty for other tags.
QString emojiFile(const QString& tag) {
    static const EmojiList key2file = load("key2file");
    static const QStringList files = key2file.values();
    static const QRegularExpression source("src=[\"']([^\"']*)",
                                           QRegularExpression::CaseInsensitiveOption);
    const QString name = source.match(tag).captured(1);
    // Accepts a file name as well as a key, since the tag may hold either. A name in neither list
    // gives an empty string, and the image is left out.
    return files.contains(name) ? name : key2file.value(name);
}

QString replaceImages(const QString& richText,
                      const std::function<QString(const QString& file)>& emoji) {
    // Cuts the text into tags where MarkupParser does, so that no tag is hidden inside another.
    static const QRegularExpression tags("<[^>]*+>?");
    // The closing ">" is optional, so a tag that the text's end cuts off is still taken as one.
    // `*+` never gives back what it matched, which keeps the search short on long broken tags.
    return replaceEach(richText, tags, [&](const QString& tag) {
        // Case doesn't matter here because `chatString` writes "IMG". Other tags pass unchanged.
        if (!tag.startsWith("<img", Qt::CaseInsensitive)) return tag;
        const QString file = emojiFile(tag);
        return file.isEmpty() ? QString() : emoji(file);
    });
}

} // namespace

const EmojiList& text2file() {
    static const EmojiList list = load("text2file");
    return list;
}

ui::Image picture(const QString& sign) {
    const QRectF square(0, 0, emojiSide, emojiSide);
    // The painter copies `sign` and `square`, so it doesn't depend on this call's variables.
    // Letters of 20 pixels leave a small rim in the square of 24.
    return ui::Image::painted(square.size(), [=](QPainter& painter) {
        QFont font("Noto Color Emoji");
        font.setPixelSize(20);
        painter.setFont(font);
        painter.drawText(square, Qt::AlignCenter, sign);
    });
}

QString escaped(const QString& typed) {
    return QString(typed).replace("<", "&lt;").replace(">", "&gt;");
}

QString chatString(const QString& typed) {
    static const EmojiList text2key = load("text2key");
    static const QRegularExpression phrases("【[\\x{4E00}-\\x{9FFF}]*】");
    // The teacher is to read reactions, so their words go with the picture.
    static const QStringList reactions{"【太快了】", "【太慢了】", "【赞同】",
                                       "【反对】",   "【鼓掌】",   "【值得思考】"};

    // Escaping comes first, or it would break the image tags added here. A phrase without a key
    // stays as typed; 【赞同】, if it has one, becomes its image followed by the words.
    const QString text = replaceEach(escaped(typed), phrases, [](const QString& phrase) {
        if (!text2key.contains(phrase)) return phrase;
        const QString image = QString(R"(<IMG src="%1" custom="false">)").arg(text2key[phrase]);
        return reactions.contains(phrase) ? image + phrase : image;
    });
    return R"(<SPAN style="FONT-SIZE: 10pt; FONT-WEIGHT: normal; COLOR: #000000; )"
           R"(FONT-STYLE: normal">)" +
           text + "</SPAN>";
}

QString wordsOf(const QString& richText) {
    // The kits write "[Emoji]" for one that they can't send.
    static const QRegularExpression others("<[^>]*+>?|&#?\\w+;|\\[Emoji]|[^\\p{L}\\p{N}]");
    // At each place the longer patterns are tried before the single character, or the letters in
    // "<span>", "&gt;" and "[Emoji]" would stay. "<span>Hi, 5&gt;3 [Emoji]</span>" becomes "Hi53".
    return QString(richText).remove(others);
}

QString transformString(const QString& richText) {
    QString markup = replaceImages(richText, [](const QString& file) {
        return QString("<img src='%1' width='%2' height='%2'>").arg(file).arg(emojiSide);
    });
    return markup.replace("&lt;", "&lt").replace("&gt;", "&gt"); // the parser would show the ";"
}

QString transfromString2(const QString& richText) {
    // Six wide characters take more room in a line than one picture, so the width is rather
    // overrated. The height of a line with pictures isn't covered, which is why `setMessage` also
    // lays out the real text.
    return replaceImages(richText, [](const QString&) { return QString("表情表情表情"); });
}

} // namespace chat
