#pragma once

#include <functional>

#include "live/chat/ChatMarkup.h"
#include "platform/view/base/View.h"

/// The emoji keyboard: pages of pictures, and a send button.
class GHEmojiCollectionView : public ui::View {
public:
    GHEmojiCollectionView(const QRectF& frame, const chat::EmojiList& text2file);

    std::function<void(const QString& text)> onEmoji;
    std::function<void()> onSendEvent;

private:
    void displayEmojis(const chat::EmojiList& text2file);
};
