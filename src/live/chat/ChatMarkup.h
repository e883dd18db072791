#pragma once

#include <QMap>
#include <QString>

#include "platform/view/pictures/Image.h"

/// The rich text of chat messages, and the emoji in it. An emoji is typed as a text ("【微笑】"),
/// travels as a key and is shown as a sign of the colour font, which stands where a picture's file
/// would. The three lists between these are in resources/Tessel.bundle.
namespace chat {

using EmojiList = QMap<QString, QString>;
const EmojiList& text2file();

inline constexpr double emojiSide = 24;
ui::Image picture(const QString& sign);

QString escaped(const QString& typed);    // so that it opens no tag
QString chatString(const QString& typed); // the rich text that is sent

/// The letters and digits of a rich text: what is left when somebody writes emoji, white space and
/// marks in another way.
QString wordsOf(const QString& richText);

/// The text for MarkupParser. Its only pictures are emoji, whatever the sender asked for.
QString transformString(const QString& richText);
/// The text that is measured: words stand in for each emoji.
QString transfromString2(const QString& richText);

} // namespace chat
