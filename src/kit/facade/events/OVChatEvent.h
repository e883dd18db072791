/*
 * Receives the chat callbacks of the room and hands them to the chat delegate as facade models.
 * The message is built here by messageOf, with lastSpan picking the text out of the mark-up; the
 * sender is converted on the way through tell.
 */
#pragma once

#include <QRegularExpression>

#include "kit/facade/events/EventSink.h"
#include "kit/room/events/IChatEvent.h"

// Holds nothing of its own between callbacks, so messages are independent of one another and of
// the join confirmation.
class OVChatEvent final : public EventSink<IChatEvent, &OVBroadcastManager::chatDelegate> {
    using Text = const std::string&;

public:
    using EventSink::EventSink;

    void OnChatJoinConfirm(bool ready) override {
        tell(&Delegate::didReceiveChatModuleInitResult, ready);
    }
    void OnChatPrivate(const UserInfo& sender, Text plain, Text rich) override {
        // The finished message passes through tell unchanged, whereas sender is still a UserInfo
        // and is converted there.
        tell(&Delegate::didReceivePrivateMessage, messageOf(plain, rich), sender);
    }
    void OnChatPanelist(const UserInfo& sender, Text plain, Text rich) override {
        tell(&Delegate::didReceivePanelistMessage, messageOf(plain, rich), sender);
    }
    void OnChatPublic(const UserInfo& sender, Text plain, Text rich) override {
        tell(&Delegate::didReceivePublicMessage, messageOf(plain, rich), sender);
    }
    void OnChatKept(const UserInfo& sender, Text plain, Text rich) override {
        tell(&Delegate::didReceiveKeptMessage, messageOf(plain, rich), sender);
    }
    void OnChatEnabled(bool enabled) override { tell(&Delegate::didSetChattingEnabled, enabled); }

private:
    static OVChatMessage messageOf(Text plainBytes, Text richBytes) {
        const QString plain = OVConverter::text(plainBytes), rich = OVConverter::text(richBytes);
        OVChatMessage message;
        // For "<span>hi</span>" the text becomes "hi". A null string becomes one blank, matched by
        // a span around one blank in the rich form.
        message.setText(plain.isNull() ? " " : lastSpan(plain));
        message.setRichText(rich.isNull() ? "<SPAN> </SPAN>" : rich);
        return message;
    }
    /// Absent without a span that ends in its own line.
    static QString lastSpan(const QString& markUp) {
        // Static, so the pattern is compiled once and not for each message.
        static const QRegularExpression span("(*ANY)<span>(.*?)</span>",
                                             QRegularExpression::CaseInsensitiveOption);
        QString inner;
        // Runs through all the matches to end with the last; with none, inner stays null.
        for (const auto& match : span.globalMatch(markUp)) inner = match.captured(1);
        return inner;
    }
};
