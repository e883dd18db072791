/*
 * Passes chat messages on to the chat delegate, each with its sender. The four kinds of message
 * take the same path: messageOf builds one model from the plain and the rich form, and only the
 * delegate method called tells the kinds apart.
 */
#include "kit/facade/events/OVChatEvent.h"

#include <QRegularExpression>

#include "kit/facade/models/OVConverter.h"

using namespace OVConverter;
using Delegate = OVBroadcastChatDelegate;

namespace {

/// Absent without a span that ends in its own line.
QString lastSpan(const QString& markUp) {
    // "(*ANY)" makes every Unicode line break count as a line end, which the dot doesn't cross.
    // The lazy group stops at the nearest closing tag, in upper or lower case.
    static const QRegularExpression span("(*ANY)<span>(.*?)</span>",
                                         QRegularExpression::CaseInsensitiveOption);
    QString inner;
    // Each match replaces the one before: "<span>Ann</span><span>hi</span>" gives "hi".
    for (const auto& match : span.globalMatch(markUp)) inner = match.captured(1);
    return inner;
}

// Both forms are byte strings, so the compiler won't notice if they are swapped: plain comes
// first.
OVChatMessage messageOf(const std::string& plainBytes, const std::string& richBytes) {
    const QString plain = text(plainBytes), rich = text(richBytes);
    OVChatMessage message;
    // The blank replaces only a null string. Otherwise the plain form is itself read as mark-up
    // and just its last span is kept, while the rich form below goes on whole.
    message.setText(plain.isNull() ? " " : lastSpan(plain));
    message.setRichText(rich.isNull() ? "<SPAN> </SPAN>" : rich);
    return message;
}

} // namespace

void OVChatEvent::OnChatJoinConfirm(bool ready) {
    tell(&Delegate::didReceiveChatModuleInitResult, ready);
}

void OVChatEvent::OnChatPrivate(const UserInfo& sender, const std::string& plain,
                                const std::string& rich) {
    tell(&Delegate::didReceivePrivateMessage, messageOf(plain, rich), convertFromUserInfo(sender));
}

void OVChatEvent::OnChatPanelist(const UserInfo& sender, const std::string& plain,
                                 const std::string& rich) {
    tell(&Delegate::didReceivePanelistMessage, messageOf(plain, rich), convertFromUserInfo(sender));
}

void OVChatEvent::OnChatPublic(const UserInfo& sender, const std::string& plain,
                               const std::string& rich) {
    tell(&Delegate::didReceivePublicMessage, messageOf(plain, rich), convertFromUserInfo(sender));
}

void OVChatEvent::OnChatKept(const UserInfo& sender, const std::string& plain,
                             const std::string& rich) {
    tell(&Delegate::didReceiveKeptMessage, messageOf(plain, rich), convertFromUserInfo(sender));
}

void OVChatEvent::OnChatEnabled(bool enabled) { tell(&Delegate::didSetChattingEnabled, enabled); }
