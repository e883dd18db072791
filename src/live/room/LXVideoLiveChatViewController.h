#pragma once

#include <optional>

#include "kit/facade/OVBroadcastDelegates.h"
#include "live/stage/StageScreen.h"
#include "platform/core/ScreenAwake.h"

class ChatView;
class LXOVDocLiveView;
class LXOVVideoLiveView;

/// The room of a class on air. The student is in the class for as long as this screen has the
/// stage.
class LXVideoLiveChatViewController : public StageScreen, public OVBroadcastDelegate {
public:
    explicit LXVideoLiveChatViewController(ClassEntry entry) : StageScreen(std::move(entry)) {}
    ~LXVideoLiveChatViewController() override;

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

    void didReceiveBroadcastConnectResult(OVBroadcastManager& manager,
                                          OVBroadcastConnectResult result) override;
    void didReceiveBroadcastJoinResult(OVBroadcastManager&, OVBroadcastJoinResult, qint64,
                                       bool) override;
    void didReceiveBroadcastInfoKey(OVBroadcastManager&, const QString& key, qint64 value) override;
    void saveSettingsInfoKeyStrValue(OVBroadcastManager&, const QString& key,
                                     const QString& value) override;
    void broadcastManagerWillStartReconnect(OVBroadcastManager&) override;
    void didSetStatus(OVBroadcastManager& manager, OVBroadcastStatus status) override;
    void didUpdateUserInfo(OVBroadcastManager& manager, const OVUserInfo& user,
                           OVUserUpdateFlag) override;
    void didSelfLeaveBroadcastFor(OVBroadcastManager&, OVBroadcastLeaveReason reason) override;

private:
    enum class Phase {
        Out,
        Joining, // the kit is on its way into the class, or back, until it is there or refused
        In,
        Over,
    };

    void switchViewUpdateWith(LXOVSwitchView::Event event) override;
    void perform() override;
    void leaveStage() override;
    void followNetwork();
    void enterClass();
    void initBroadCastManager();
    bool joinClass();
    void seekNewWay();
    void dropClass(LXOVSwitchView::Status tip);
    void forgetClass();
    void enterPhase(Phase phase);
    void showClass();
    void showTip(LXOVSwitchView::Status tip);
    void showAlert(const QString& key);

    LXOVVideoLiveView* videoView_ = nullptr;
    LXOVDocLiveView* docView_ = nullptr;
    ChatView* chatView_ = nullptr;
    Phase phase_ = Phase::Out;
    bool isAsking_ = false; // the site for the way in
    bool usesMobileData_ = false;
    platform::Timer patience_;
    platform::Timer newWay_;
    platform::Timer unStartTip_;
    std::optional<platform::ScreenAwake> awake_;
    // Of the class, as told since the last join. It is stopped before its beginning, too.
    OVBroadcastStatus status_ = OVBroadcastStatus::Stopped;
    bool hasBegun_ = false;
    bool showsAlert_ = false;
};
