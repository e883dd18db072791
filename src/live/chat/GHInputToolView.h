#pragma once

#include <functional>

#include "live/chat/GHEmojiCollectionView.h"
#include "platform/view/controls/Button.h"
#include "platform/view/text/TextInput.h"

/// The bar in which the student writes, at the bottom of a panel that reaches the screen's. It
/// stays above the keyboard and grows with its text.
class GHInputToolView : public ui::View {
public:
    static constexpr double restingHeight = 52;

    /// Without emoji it has no button for them.
    GHInputToolView(const QRectF& parentFrame, const chat::EmojiList& text2file);
    ~GHInputToolView() override;

    std::function<void(const QString& text)> sendMessage; // an empty text too
    void endEditting() { inputTextView_->unfocus(); }
    /// Shows a text again that couldn't be sent, as the bar is empty once it has been handed over.
    void putBack(const QString& text);

    void layoutSubviews() override;

private:
    void addEmojiKeyboard(const chat::EmojiList& text2file);
    void showEmoji(bool shown);
    void followKeyboard(double seconds);
    void limitText();
    void notifyHandle();

    QRectF parentFrame_;
    ui::View* backgroundImageView_;
    ui::View* textViewBackgroundImageView_;
    ui::TextArea* inputTextView_;
    ui::Button* emojiButton_ = nullptr;
    ui::Owned<GHEmojiCollectionView> emojiCollectionView_;
};
