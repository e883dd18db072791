#pragma once

#include <optional>
#include <set>
#include <vector>

#include "kit/facade/OVBroadcastDelegates.h"
#include "live/chat/ChatCell.h"
#include "platform/core/Clock.h"

class GHInputToolView;

/// The chat of a live class: all that was said since the student came, however often the class is
/// entered anew, and the bar to write in.
class ChatView : public ui::View,
                 public OVBroadcastChatDelegate,
                 private ui::TableDataSource,
                 private ui::TableDelegate {
public:
    explicit ChatView(const QRectF& frame);

    void setManager(OVBroadcastManager* manager) { manager_ = manager; }
    void setMyName(const QString& name) { myName_ = name; }
    void beginVisit();                      // without bans: the class tells those that hold
    void setIsForbiddenAll(bool forbidden); // and says in the list what has changed
    /// Says in the list when the student's last message may have been lost with the connection.
    void connectionWasLost();

    void didReceiveChatModuleInitResult(OVBroadcastManager&, bool ready) override;
    void didReceivePrivateMessage(OVBroadcastManager&, const OVChatMessage& message,
                                  const OVUserInfo& fromUser) override;
    void didReceivePublicMessage(OVBroadcastManager&, const OVChatMessage& message,
                                 const OVUserInfo& fromUser) override;
    void didReceivePanelistMessage(OVBroadcastManager&, const OVChatMessage& message,
                                   const OVUserInfo& fromUser) override;
    void didReceiveKeptMessage(OVBroadcastManager&, const OVChatMessage& message,
                               const OVUserInfo& fromUser) override;
    void didSetChattingEnabled(OVBroadcastManager&, bool enabled) override;

private:
    using Line = std::pair<QString, QString>; // who said what

    Line lineOf(const QString& sender, const QString& markup) const;
    void hasArrived(const Line& line);
    void sendMessage(const QString& text);
    void giveBack(const QString& text, const QString& reason);
    void addNotice(const QString& text);
    void receiveChatMessage(const OVChatMessage& message, const OVUserInfo& from,
                            ChatMessageInfo::Type type, bool isSaidNow = true);

    int numberOfRows(ui::TableView&, int) override { return int(chatMessage_.size()); }
    double heightForRow(ui::TableView&, ui::IndexPath path) override;
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override;

    std::vector<ChatMessageInfo> chatMessage_;
    ui::TableView* chatTableView_;
    GHInputToolView* inputToolView_;
    OVBroadcastManager* manager_ = nullptr;
    QString myName_;
    bool isForbiddenAll_ = false;
    bool isForbiddenMe_ = false;
    std::optional<bool> listsForbidden_; // what the list said last of a ban for all
    size_t saidBefore_ = 0;              // how many lines are older than this visit
    // What was said before the last join. The class tells the messages again that it has kept.
    std::multiset<Line> mayBeToldAgain_;
    std::optional<platform::Clock::time_point> sentUnheard_; // when she wrote the last message
};
