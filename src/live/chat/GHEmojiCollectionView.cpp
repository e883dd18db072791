/*
 * Lays out a button for each emoji on pages of nine by four that scroll sideways, with a send
 * button below. The constructor builds the pages once from the list. Taps leave through onEmoji,
 * with the emoji's text, and onSendEvent; the view itself holds no text being written.
 */
#include "live/chat/GHEmojiCollectionView.h"

#include "platform/core/Callback.h"
#include "platform/view/controls/Button.h"
#include "platform/view/scroll/ScrollView.h"
#include "ui/Artwork.h"

namespace {

// The two have no common factor, so counting through both at once reaches every place of a page.
constexpr int columns = 9;
constexpr int rows = 4;
constexpr double pitch = 33;

class GHEmojiView : public ui::Button {
public:
    GHEmojiView(const QPointF& origin, const QString& sign, QString text)
        : Button({origin, QSizeF(chat::emojiSide, chat::emojiSide)}), emojiText_(std::move(text)) {
        setImage(chat::picture(sign));
        // Half the space between two rows, so that the touch areas of neighbouring rows meet
        // without overlapping.
        setHitMargin((pitch - chat::emojiSide) / 2);
    }

    QString shownText() const override { return emojiText_; }

private:
    QString emojiText_;
};

} // namespace

GHEmojiCollectionView::GHEmojiCollectionView(const QRectF& frame, const chat::EmojiList& text2file)
    : View(frame) {
    setBackgroundColor(artwork::pageGray);
    displayEmojis(text2file);

    auto* send = add<ui::Button>(QRectF(width() - 60, height() - 70, 52, 36), "发送");
    send->setBackgroundColor(artwork::deepBlue);
    send->onTap = [this] { call(onSendEvent); };
}

void GHEmojiCollectionView::displayEmojis(const chat::EmojiList& text2file) {
    auto* pages = add<ui::ScrollView>(bounds().adjusted(10, 10, -10, -50));
    pages->setPaging(true);
    // Spreads the columns so that the last one starts one pitch before the right edge: a page 300
    // wide gives (300 - 33) / 8 = 33.375.
    const double step = (pages->width() - pitch) / (columns - 1);
    int index = 0;
    for (const auto& [text, file] : text2file.asKeyValueRange()) {
        const int page = index / (columns * rows);
        // Index 10 goes to column 1 and row 2, and 36 starts the second page at its first place.
        const QPointF origin(page * pages->width() + index % columns * step, index % rows * pitch);
        auto* emoji = pages->add<GHEmojiView>(origin, file, text);
        emoji->onTap = [this, emoji] { call(onEmoji, emoji->shownText()); };
        pages->setContentSize({(page + 1) * pages->width(), pages->height()});
        ++index;
    }
}
