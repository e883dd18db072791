#include "ui/text/MarkupParser.h"

#include <QHash>
#include <QRegularExpression>
#include <cmath>

#include "platform/core/Text.h"

namespace {

constexpr double fontSize = 24; // callers set their own over the whole text
constexpr QChar placeholder(0xFF0D);

/// The values that a tag gives to an attribute, in order.
QStringList values(const QString& tag, const QRegularExpression& pattern) {
    QStringList result;
    for (auto match = pattern.globalMatch(tag); match.hasNext();) result << match.next().captured();
    return result;
}

QString lastValue(const QString& tag, const QRegularExpression& pattern) {
    const QStringList all = values(tag, pattern);
    return all.isEmpty() ? QString("") : all.last();
}

/// Leaves the colour as it is when there is none of that name.
void setNamed(QColor& color, const QString& name) {
    static const QHash<QString, QColor> colors{
        {"black", Qt::black},
        {"darkGray", ui::rgb(85, 85, 85)},
        {"lightGray", ui::rgb(170, 170, 170)},
        {"white", Qt::white},
        {"gray", ui::rgb(128, 128, 128)},
        {"red", Qt::red},
        {"green", Qt::green},
        {"blue", Qt::blue},
        {"cyan", Qt::cyan},
        {"yellow", Qt::yellow},
        {"magenta", Qt::magenta},
        {"orange", ui::rgb(255, 128, 0)},
        {"purple", ui::rgb(128, 0, 128)},
        {"brown", ui::rgb(153, 102, 51)},
        {"clear", Qt::transparent},
    };
    color = colors.value(name, color);
}

bool isPath(const QString& name) {
    return name.contains('/') || name.contains('\\') || name == "." || name.contains("..") ||
           name.contains(QChar(0));
}

} // namespace

QString MarkupParser::escapedString(const QString& text) {
    return QString(text).replace("&lt", "<").replace("&gt", ">");
}

/// Text up to each "<", then its tag up to the next ">". What stands between a second "<" and that
/// ">" belongs to neither, nor does what follows a "<" without any ">".
ui::StyledText MarkupParser::attrStringFromMarkup(const QString& markup) {
    static const QRegularExpression lastLineBreak("(\r\n|\\v)\\z");
    const QString all = QString(markup).remove(lastLineBreak);
    ui::StyledText text;
    for (qsizetype next = 0; next < all.size();) {
        const auto open = all.indexOf('<', next);
        const QString plain = all.mid(next, open < 0 ? -1 : open - next);
        text.append(escapedString(plain),
                    {.font = ui::namedFont(font, fontSize),
                     .color = color,
                     .outline = ui::Outline{strokeColor, std::abs(strokeWidth) / 100}});
        const auto close = open < 0 ? -1 : all.indexOf('>', open);
        if (close < 0) break;
        readTag(all.mid(open + 1, close - open).section('<', 0, 0), text);
        next = close + 1;
    }
    return text.append(" ");
}

void MarkupParser::readTag(const QString& tag, ui::StyledText& text) {
    if (tag.startsWith("font")) readFont(tag);
    if (tag.startsWith("img")) readImage(tag, text);
}

void MarkupParser::readFont(const QString& tag) {
    static const QRegularExpression strokes("(?<=strokeColor=['\"])\\w+");
    static const QRegularExpression colors("(?<=color=['\"])\\w+");
    static const QRegularExpression faces("(?<=face=['\"])[^'\"]+");
    for (const QString& name : values(tag, strokes)) {
        strokeWidth = name == "none" ? 0 : -2;
        if (name != "none") setNamed(strokeColor, name);
    }
    for (const QString& name : values(tag, colors)) setNamed(color, name);
    for (const QString& name : values(tag, faces)) font = name;
}

void MarkupParser::readImage(const QString& tag, ui::StyledText& text) {
    static const QRegularExpression widths("(?<=width=['\"])[^'\"]+");
    static const QRegularExpression heights("(?<=height=['\"])[^'\"]+");
    static const QRegularExpression sources("(?<=src=['\"])[^'\"]+");
    MarkupImage image{platform::intValue(lastValue(tag, widths)),
                      platform::intValue(lastValue(tag, heights)), lastValue(tag, sources),
                      int(text.text().size())};
    if (isPath(image.fileName)) image.fileName = "";
    text.append(placeholder, {.box = QSizeF(image.width, image.height)});
    images.push_back(std::move(image));
}
