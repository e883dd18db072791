/*
 * Measures chat messages and shows them in table rows. `setMessage` cuts the markup and works out
 * the height once, before the row is shown; `setContent` later parses the same markup again to
 * fill a cell. Both go through `parse` and `textWidth`, so what is measured is what is drawn. The
 * height covers the text only, and the list adds 40 for the line with name and time.
 */
#include "live/chat/ChatCell.h"

#include <cmath>

#include "live/chat/ChatMarkup.h"
#include "ui/Artwork.h"
#include "ui/text/LXAttributedLabel.h"
#include "ui/text/LXTextSize.h"

namespace {

constexpr double margin = 20;
constexpr double fontSize = 12;
// The limit is far beyond what anybody can type, so only a hostile message is cut. An emoji or a
// mark on a letter takes as long to lay out as dozens of letters.
constexpr int longestMarkup = 8000;
// With this price, 8000 letters of plain text fit, but only 200 emoji.
constexpr int signLength = 40;
constexpr double greatestHeight = 1000;

const QColor teacherOrange(255, 86, 12);
const QColor teacherCream(254, 252, 239);

double textWidth() { return ui::screenWidth() - 2 * margin; }

/// The first letters of a text. A sign counts as `signLength` of them.
QString shortened(const QString& text, int letters, int signLength) {
    // Counts `letters` down and stops at the character that takes it below zero. The second half
    // of a surrogate pair costs nothing, so the cut never falls inside a pair. With 40 letters and
    // a price of 2, 40 plain letters or 20 emoji pass, and the next one is cut.
    const auto isTooMuch = [&](QChar next) {
        const bool isSign = next.isHighSurrogate() || next.isMark() ||
                            next.category() == QChar::Symbol_Other ||
                            next.category() == QChar::Other_Format;
        letters -= isSign ? signLength : !next.isLowSurrogate();
        return letters < 0;
    };
    return text.first(std::ranges::find_if(text, isTooMuch) - text.begin());
}

QString shownName(const QString& name) {
    const QString shown = shortened(name, 40, 2);
    return shown.size() < name.size() ? shown + "…" : name;
}

ui::StyledText parse(const QString& markup, MarkupParser& parser) {
    auto text = parser.attrStringFromMarkup(
        "<font color='black' strokeColor='gray' face='Palatino-Roman'>" +
        chat::transformString(markup));
    // Puts the system font over the whole text, in place of the face named above and of sizes such
    // as the 10pt that sent messages carry.
    return text.setStyle(0, int(text.text().size()), {.font = ui::systemFont(fontSize)});
}

} // namespace

QString ChatMessageInfo::markupOf(const OVChatMessage& message) {
    // `ChatView` compares a message that is told again with the listed ones by this markup, so
    // both must be cut in the same way. The cut may fall inside a tag, which the patterns in
    // ChatMarkup accept.
    return shortened(message.richText(), longestMarkup, signLength);
}

void ChatMessageInfo::setMessage(const OVChatMessage& message) {
    markup_ = markupOf(message);
    // Tags other than images stay in this string and are measured as words, so a message wrapped
    // in a long SPAN comes out higher than it looks.
    const double withMarkup = getCGSizeWithString(chat::transfromString2(markup_),
                                                  ui::systemFont(fontSize), {textWidth(), 0})
                                  .height();
    // Bare texts and lines of emoji are higher than `withMarkup`, and would reach the next row.
    MarkupParser parser;
    // The text starts 42 below the row's top and the row is `height_` + 40 high, so the extra 12
    // leaves 10 free below the text. If `withMarkup` is 43.2 and the layout 28, the larger of 43.2
    // and 40 is rounded up to 44. Beyond `greatestHeight` the row grows no further.
    const double shown = ui::TextLayout(parse(markup_, parser), textWidth()).size().height() + 12;
    // Between whole points, the thin line below a row may vanish.
    height_ = float(std::ceil(std::min(std::max(withMarkup, shown), greatestHeight)));
}

ChatCell::ChatCell()
    : senderNameLabel_(content()->add<ui::Label>(QRectF(), QString(), ui::boldSystemFont(14))),
      receiveTimeLabel_(content()->add<ui::Label>(QRectF(), QString(), ui::boldSystemFont(12),
                                                  artwork::noteGray, ui::Alignment::Right)),
      textLabel_(content()->add<LXAttributedLabel>()),
      lineView_(content()->add<ui::View>()) {
    setHighlightColor(Qt::transparent);
    lineView_->setBackgroundColor(artwork::lineGray);
}

void ChatCell::setContent(const ChatMessageInfo& entry) {
    showSender(entry);
    receiveTimeLabel_->setText(entry.receiveTime);

    MarkupParser parser;
    // Must come before `setAttString`, which is given the images that the parser gathered here.
    const auto text = parse(entry.markup(), parser);
    textLabel_->setAttString(text, parser.images);
    textLabel_->setFrame(margin, 42, textWidth(), entry.height() + 10);
    // Cells are reused as the list scrolls, so the emoji of the message shown before have to go
    // first.
    textLabel_->removeAllSubviews();
    for (const auto& emoji : textLabel_->imageInfoArr())
        textLabel_->add<ui::ImageView>(emoji.rect, chat::picture(emoji.fileName));
}

void ChatCell::showSender(const ChatMessageInfo& entry) {
    const auto show = [this](const ui::StyledText& name, const QColor& background) {
        senderNameLabel_->setStyledText(name);
        setBackgroundColor(background);
    };
    const auto name = [&](const QString& ending, const QColor& color) {
        return ui::StyledText(shownName(entry.senderName) + ending, senderNameLabel_->font(),
                              color);
    };

    // The type is asked before the role: a private message looks the same whoever sent it, and the
    // student's own is blue even if she has a teacher's role. The name reads like "Li对我 :", in
    // three colours.
    if (entry.messageType == ChatMessageInfo::Private) {
        return show(
            name("", teacherOrange).append("对", {.color = artwork::noteGray}).append("我 :"),
            teacherCream);
    }
    if (entry.messageType == ChatMessageInfo::Own)
        return show(name(" :", artwork::deepBlue), ui::rgb(243, 252, 255));
    if (entry.role == OVUserRole::Organizer || entry.role == OVUserRole::Presenter)
        return show(name(" :", teacherOrange), teacherCream);
    show(name(" :", artwork::noteGray), Qt::white);
}

void ChatCell::layoutSubviews() {
    TableCell::layoutSubviews();
    receiveTimeLabel_->setFrame(width() - 15 - 60, 17, 60, 18);
    // Takes what the time leaves, so the time is placed first. In a cell 375 wide the time starts
    // at 300 and the name gets 300 - 20 - 5 = 275.
    senderNameLabel_->setFrame(margin, 17, receiveTimeLabel_->left() - margin - 5, 18);
    lineView_->setFrame(0, height() - 0.5, width(), 0.5);
}
