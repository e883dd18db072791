#pragma once

#include <memory>

#include "kit/replay-facade/VodDownLoader.h"
#include "kit/replay-facade/VodPlayDelegate.h"
#include "live/chat/ChatCell.h"
#include "live/stage/StageScreen.h"
#include "platform/net/Reachability.h"

class LXOVDocReplayView;
class LXOVVideoReplayView;
class LXVodChatTableView;
class VodPlayer;

/// Plays the recording of a class from the service, with its chat below.
class LXVideoReplayChatViewController : public StageScreen,
                                        public VodDownLoadDelegate,
                                        public VodPlayDelegate {
public:
    explicit LXVideoReplayChatViewController(ClassEntry entry) : StageScreen(std::move(entry)) {}
    ~LXVideoReplayChatViewController() override;

    void viewDidLoad() override;

private:
    using Status = LXOVSwitchView::Status;

    enum class Phase {
        Halted,  // not begun, at the end or after a failure: only the tip's button goes on
        Opening, // the site is asked for the record, or the player opens it
        Open,
    };

    void switchViewUpdateWith(LXOVSwitchView::Event event) override;
    void perform() override;
    void leaveStage() override { follow(); }
    void networkChanged(platform::Reach reach);
    void loadAnew();
    void leaveApplication(bool left);

    void addItem();
    void onAddItemResult(int result, const std::optional<downItem>& item) override;
    void initVodPlayerWith(const downItem& item);
    void startPlaying();
    bool hasPlayer() const; // false also when another replay has taken it
    void setPlaying(bool playing);
    void halt(Status status);
    void showTip(Status status);
    void setWaiting(bool waits);
    void follow();

    void onInit(int result, bool haveVideo, int duration, const std::vector<VodDocInfo>&) override;
    void onPosition(int position) override;
    void onStop() override;
    void OnBuffer(bool buffering) override;

    void loadChatData();
    void vodRecChatList(const std::vector<VodChatEntry>& list, bool more, int page) override;
    void vodRecListFailed() override;
    bool isChatBehind() const;
    void endLoadingChat();

    VodDownLoader voddownloader_{this};
    std::optional<downItem> downItem_;
    std::shared_ptr<VodPlayer> vodplayer_;
    Phase phase_ = Phase::Halted;
    bool plays_ = false;             // as far as the student is concerned
    bool heldForMobileData_ = false; // the warning about mobile data has stopped it
    bool asksForMobileData_ = false;
    int position_ = 0; // where a play begins, milliseconds
    bool isApplicationLeft_ = false;
    bool waits_ = false; // for data
    platform::Timer waitBegins_;

    LXVodChatTableView* vodChatView_ = nullptr;
    LXOVVideoReplayView* videoView_ = nullptr;
    LXOVDocReplayView* docView_ = nullptr;

    std::vector<ChatMessageInfo> chat_; // as far as this play has brought it
    int page_ = 0;                      // of the chat: the next one to ask for
    bool hasMore_ = true;
    bool loadsChat_ = false;
    platform::Timer chatIsLate_; // until a chat that hasn't come is asked for again
};
