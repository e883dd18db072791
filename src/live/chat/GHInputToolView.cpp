/*
 * Places a growing text field, and a button for emoji if there are any, in a bar that follows the
 * keyboard. Changes of the text are cut to the limit, and the return key and the emoji view's send
 * button both end in notifyHandle(), which empties the field and hands the text to sendMessage.
 * The emoji view takes the keyboard's place as the field's input view, while this bar owns it.
 */
#include "live/chat/GHInputToolView.h"

#include "platform/core/Callback.h"
#include "platform/view/base/Animation.h"
#include "platform/view/pictures/ImageView.h"
#include "platform/view/text/InputPanel.h"

namespace {

constexpr double padding = 8;
constexpr double greatestHeight = 150;
constexpr int longestText = 200;

ui::Image stretched(const QString& name, double caps) {
    return ui::Image::named(name).stretchable({caps, caps, caps, caps});
}

} // namespace

GHInputToolView::GHInputToolView(const QRectF& parentFrame, const chat::EmojiList& text2file)
    : View({0, parentFrame.height() - restingHeight, parentFrame.width(), restingHeight}),
      parentFrame_(parentFrame),
      backgroundImageView_(add<ui::ImageView>(stretched("input-bar-background", 2))),
      textViewBackgroundImageView_(add<ui::ImageView>(stretched("input-bar-flat", 5))),
      inputTextView_(add<ui::TextArea>(QRectF(), "说点什么吧", ui::systemFont(16))) {
    inputTextView_->setReturnKey(ui::ReturnKey::Send);
    inputTextView_->setGrows(1, longestText, greatestHeight - 2 * padding);
    // The bottom edge stays where it is, so the bar grows upwards. A text height of 40 makes it 56
    // high with the padding.
    inputTextView_->willChangeHeight = [this](double height) {
        const double needed = height + 2 * padding;
        setFrame(x(), bottom() - needed, width(), needed);
    };
    inputTextView_->onChange = [this] { limitText(); };
    inputTextView_->onReturn = [this] {
        notifyHandle();
        return true;
    };
    // With an empty list the button and the emoji view stay null. Layout and destructor check for
    // that; showEmoji() doesn't, as it is called just from handlers that addEmojiKeyboard() sets.
    if (!text2file.isEmpty()) addEmojiKeyboard(text2file);

    auto& keyboard = ui::InputPanel::shared();
    keyboard.willChangeFrame.connect(this, [this](auto&, double time) { followKeyboard(time); });
    keyboard.willHide.connect(this, [this](double time) { followKeyboard(time); });
}

/// Deletes the emoji at once: when the application ends, nothing runs that could do it later.
GHInputToolView::~GHInputToolView() {
    // The field must let go of the emoji view before that is destroyed.
    inputTextView_->setInputView(nullptr);
    if (emojiCollectionView_) emojiCollectionView_.release()->destroy();
}

void GHInputToolView::addEmojiKeyboard(const chat::EmojiList& text2file) {
    emojiCollectionView_.reset(new GHEmojiCollectionView({0, 0, width(), 216}, text2file));
    emojiCollectionView_->onEmoji =
        weakly(this, [this](const QString& text) { inputTextView_->insert(text); });
    emojiCollectionView_->onSendEvent = weakly(this, [this] { notifyHandle(); });

    emojiButton_ = add<ui::Button>(QRectF(0, 0, 35, 35));
    emojiButton_->setImage(ui::Image::named("ToolViewEmotion_ios7"));
    emojiButton_->setImage(ui::Image::named("ToolViewKeyboard_ios7"), ui::Button::Selected);
    emojiButton_->onTap = [this] {
        showEmoji(!emojiButton_->isSelected());
        inputTextView_->focus();
    };
    // Once the keyboard has gone, the next one to open is the ordinary one again, and the button
    // shows the emoji picture.
    ui::InputPanel::shared().willHide.connect(this, [this](double) { showEmoji(false); });
}

void GHInputToolView::layoutSubviews() {
    QRectF field = bounds().adjusted(padding, padding, -padding, -padding);
    if (emojiButton_) {
        // The button keeps to the bottom as the bar grows. In a bar 320 wide it covers 277 to 312,
        // and the field ends at 269.
        emojiButton_->setRight(field.right());
        emojiButton_->setBottom(field.bottom());
        field.setRight(emojiButton_->left() - padding);
    }
    backgroundImageView_->setFrame(bounds());
    textViewBackgroundImageView_->setFrame(field);
    inputTextView_->setFrame(field);
}

void GHInputToolView::showEmoji(bool shown) {
    emojiButton_->setSelected(shown);
    inputTextView_->setInputView(shown ? emojiCollectionView_.get() : nullptr);
}

void GHInputToolView::followKeyboard(double seconds) {
    const auto& keyboard = ui::InputPanel::shared();
    // Another field may own the keyboard; then the bar rests at the bottom of its panel. The edge
    // is turned into the panel's coordinates below: with the panel's top at 200, a keyboard at 451
    // puts the bar's bottom at 251.
    const double edge =
        keyboard.input() == inputTextView_ ? keyboard.frame().top() : parentFrame_.bottom();
    ui::animate(seconds, [&] { setBottom(edge - parentFrame_.top()); });
}

void GHInputToolView::limitText() {
    QString text = inputTextView_->text();
    if (text.size() <= longestText) return;
    text.truncate(longestText);
    // The limit counts UTF-16 units, and a character outside the basic plane takes two. If the cut
    // leaves the first half of such a pair, that goes too, and 199 units remain.
    if (text.back().isHighSurrogate()) text.chop(1);
    inputTextView_->setText(text);
}

void GHInputToolView::notifyHandle() {
    const QString text = inputTextView_->text();
    // The field is emptied before the callback, so a handler that calls putBack() at once doesn't
    // have its text wiped.
    inputTextView_->setText("");
    call(sendMessage, text);
}

// Replaces whatever has been typed since the text was handed over.
void GHInputToolView::putBack(const QString& text) { inputTextView_->setText(text); }
