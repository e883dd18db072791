#pragma once

#include "kit/facade/models/OVChatMessage.h"
#include "kit/facade/models/OVUserInfo.h"
#include "platform/view/scroll/TableView.h"

class LXAttributedLabel;

/// One entry of the chat of a class or a replay.
class ChatMessageInfo {
public:
    enum Type { Private, Public, Panelist, Own, Notice };

    QString senderName;
    qint64 senderID = 0;
    OVUserRole role{};
    QString receiveTime; // as it is shown
    Type messageType = Public;

    static QString markupOf(const OVChatMessage& message); // as much of it as is shown
    void setMessage(const OVChatMessage& message);         // and measures it
    const QString& markup() const { return markup_; }
    double height() const { return height_; } // of the text; a list adds room for the name

private:
    QString markup_;
    float height_ = 0;
};

/// Who wrote, when, and the text with its emoji.
class ChatCell : public ui::TableCell {
public:
    ChatCell();

    void setContent(const ChatMessageInfo& entry);
    void layoutSubviews() override;

private:
    void showSender(const ChatMessageInfo& entry);

    ui::Label* senderNameLabel_;
    ui::Label* receiveTimeLabel_;
    LXAttributedLabel* textLabel_;
    ui::View* lineView_;
};
