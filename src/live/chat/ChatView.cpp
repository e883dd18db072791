#include "live/chat/ChatView.h"

#include "kit/facade/OVBroadcastManager.h"
#include "live/LiveLook.h"
#include "live/chat/ChatMarkup.h"
#include "live/chat/GHInputToolView.h"
#include "platform/core/Text.h"
#include "platform/view/base/Gesture.h"
#include "platform/view/screens/Dialogs.h"

namespace {

/// How long a connection may be silent before the kit gives it up: it looks every 10 s for one that
/// has said nothing for 120 s.
constexpr auto longestSilence = std::chrono::seconds(135);

const QString mayBeLost = "连接中断，您刚才发送的消息可能没有送达";

/// A sender who isn't taken from the room's list of users.
OVUserInfo named(const QString& name) { return {.userName = name, .role = {}}; }

} // namespace

ChatView::ChatView(const QRectF& frame)
    : View(frame),
      chatTableView_(
          add<ui::TableView>(bounds().adjusted(0, 0, 0, -GHInputToolView::restingHeight))),
      inputToolView_(add<GHInputToolView>(frame, chat::text2file())) {
    chatTableView_->setSeparators(false);
    chatTableView_->setDataSource(this);
    chatTableView_->setDelegate(this);
    chatTableView_->addGesture<ui::TapGesture>([this] { inputToolView_->endEditting(); });
    inputToolView_->sendMessage = [this](const QString& text) { sendMessage(text); };
}

void ChatView::beginVisit() {
    isForbiddenAll_ = isForbiddenMe_ = false;
    saidBefore_ = chatMessage_.size();
}

void ChatView::setIsForbiddenAll(bool forbidden) {
    isForbiddenAll_ = forbidden;
    if (forbidden == listsForbidden_) return;
    listsForbidden_ = forbidden;
    addNotice(forbidden ? "管理员全员禁言中" : "允许聊天");
}

void ChatView::connectionWasLost() {
    const auto sent = std::exchange(sentUnheard_, {});
    if (sent && platform::Clock::now() - *sent < longestSilence) addNotice(mayBeLost);
}

void ChatView::addNotice(const QString& text) {
    OVChatMessage notice;
    notice.setRichText(text);
    receiveChatMessage(notice, named(live::localized("System")), ChatMessageInfo::Notice);
}

void ChatView::didReceiveChatModuleInitResult(OVBroadcastManager&, bool) {
    // A room where all are banned has said so before this. One without a ban may say nothing, so
    // the list learns here that an earlier ban is over.
    if (listsForbidden_) setIsForbiddenAll(isForbiddenAll_);
    mayBeToldAgain_.clear();
    for (const auto& entry : chatMessage_)
        if (entry.messageType == ChatMessageInfo::Public ||
            entry.messageType == ChatMessageInfo::Own)
            mayBeToldAgain_.insert(lineOf(entry.senderName, entry.markup()));
}

void ChatView::didReceivePrivateMessage(OVBroadcastManager&, const OVChatMessage& message,
                                        const OVUserInfo& fromUser) {
    receiveChatMessage(message, fromUser, ChatMessageInfo::Private);
}

void ChatView::didReceivePublicMessage(OVBroadcastManager&, const OVChatMessage& message,
                                       const OVUserInfo& fromUser) {
    receiveChatMessage(message, fromUser, ChatMessageInfo::Public);
}

void ChatView::didReceivePanelistMessage(OVBroadcastManager&, const OVChatMessage& message,
                                         const OVUserInfo& fromUser) {
    receiveChatMessage(message, fromUser, ChatMessageInfo::Panelist);
}

/// The room doesn't tell when a kept message was said, so it is listed before this visit.
void ChatView::didReceiveKeptMessage(OVBroadcastManager&, const OVChatMessage& message,
                                     const OVUserInfo& fromUser) {
    const Line line = lineOf(fromUser.userName, ChatMessageInfo::markupOf(message));
    const bool isMine = fromUser.userName == myName_;
    if (const auto listed = mayBeToldAgain_.find(line); listed != mayBeToldAgain_.end()) {
        mayBeToldAgain_.erase(listed);
        if (isMine) hasArrived(line);
        return;
    }
    receiveChatMessage(message, fromUser, isMine ? ChatMessageInfo::Own : ChatMessageInfo::Public,
                       false);
}

/// What she wrote herself is known only as she wrote it. A server may tell it with other emoji and
/// other white space, so her lines go by their words.
ChatView::Line ChatView::lineOf(const QString& sender, const QString& markup) const {
    return {sender, sender == myName_ ? chat::wordsOf(markup) : markup};
}

/// Of her equal lines, as many keep their warning as the class hasn't told.
void ChatView::hasArrived(const Line& line) {
    size_t missing = mayBeToldAgain_.count(line);
    for (size_t row = 1; row < chatMessage_.size(); ++row) {
        const auto &said = chatMessage_[row - 1], &below = chatMessage_[row];
        if (below.messageType != ChatMessageInfo::Notice || below.markup() != mayBeLost) continue;
        if (lineOf(said.senderName, said.markup()) != line || missing-- > 0) continue;
        chatMessage_.erase(chatMessage_.begin() + row);
        if (row < saidBefore_) --saidBefore_;
        return chatTableView_->reload();
    }
}

void ChatView::didSetChattingEnabled(OVBroadcastManager&, bool enabled) {
    isForbiddenMe_ = !enabled;
}

void ChatView::sendMessage(const QString& text) {
    if (platform::isBlank(text)) return ui::show(this, live::notice("EmptyChat"));
    if (isForbiddenAll_) return giveBack(text, "管理员全员禁言中，不能发送");

    OVChatMessage message;
    message.setText("<span>" + chat::escaped(text) + "</span>");
    message.setRichText(chat::chatString(text));
    // A banned student isn't told so: her message is listed, but nobody else gets it.
    if (!isForbiddenMe_ && !(manager_ && manager_->sendMessageToPublic(message)))
        return giveBack(text, "消息没有发送出去，请稍后再试");
    inputToolView_->endEditting();
    receiveChatMessage(message, named(myName_), ChatMessageInfo::Own);
    sentUnheard_ = platform::Clock::now();
}

void ChatView::giveBack(const QString& text, const QString& reason) {
    inputToolView_->putBack(text);
    ui::toast(reason);
}

void ChatView::receiveChatMessage(const OVChatMessage& message, const OVUserInfo& from,
                                  ChatMessageInfo::Type type, bool isSaidNow) {
    sentUnheard_.reset();
    const size_t place = isSaidNow ? chatMessage_.size() : saidBefore_++;
    auto& entry = *chatMessage_.emplace(chatMessage_.begin() + place);
    entry.senderName = from.userName;
    entry.senderID = from.userID;
    entry.role = from.role;
    if (isSaidNow) entry.receiveTime = platform::Clock::date().toString("HH:mm:ss");
    entry.messageType = type;
    entry.setMessage(message);

    chatTableView_->insertRows({{0, int(place)}});
    const ui::IndexPath last{0, int(chatMessage_.size()) - 1};
    // Far behind, the list jumps: in a flood, each message would begin the glide to the end anew.
    const double behind = chatTableView_->rectForRow(last).top() - chatTableView_->offset().y();
    chatTableView_->scrollToRow(last, ui::TableView::Position::Bottom, behind < 2 * height());
}

double ChatView::heightForRow(ui::TableView&, ui::IndexPath path) {
    return chatMessage_[path.row].height() + 40;
}

ui::TableCell* ChatView::cellForRow(ui::TableView& table, ui::IndexPath path) {
    auto* cell = table.dequeue<ChatCell>("cell");
    cell->setContent(chatMessage_[path.row]);
    return cell;
}
