#pragma once

#include <QUrl>
#include <optional>

#include "app/Stage.h"
#include "platform/core/ScreenAwake.h"
#include "platform/core/Weak.h"
#include "platform/media/MoviePlayer.h"
#include "platform/partners/LessonHost.h"
#include "platform/view/screens/Screen.h"
#include "player/LXPlayerControlView.h"
#include "player/PlayedLesson.h"

/// Plays one recorded lesson at a time, from its download or else from its host, and reports how
/// long each was watched, at the latest when the view goes. The player has the stage from when the
/// student starts it.
class LXCCPlayerView : public ui::View, public Performer {
public:
    enum class Event { Plays, PlayFinish, Correct, Back };

    LXCCPlayerView(ui::Screen* screen, const QRectF& frame); // for a place on that screen
    ~LXCCPlayerView() override;

    /// A player for one lesson, over a screen that has no place for it: it lives only in full
    /// screen, and is gone when the student leaves that.
    static LXCCPlayerView* playInFullScreen(ui::Screen* screen, const PlayedLesson& item,
                                            bool isStartNow);

    /// Takes an LXDownloadItem, an LXVideoListItemData or an LXVideoTryData. Unless it starts now,
    /// the lesson is shown ready.
    void startPlayItem(const PlayedLesson& item, bool isStartNow);
    void loadVideo();
    void pausePlay();
    void stopPlay();

    void doForceScreenRotate();
    void halfScreen();
    bool isFullScreen() const { return controlView_->isFullScreen(); }

    const ui::MoviePlayer& movie() const { return *player_; }
    std::function<void(Event)> onEvent;

private:
    void leaveStage() override;
    void returnToStage() override;

    void loadPlayUrls();
    void takePlayInfo(const platform::LessonHost::PlayInfo& info);
    void resetViewContent();
    void breakOff(std::chrono::milliseconds pause);
    void closeMovie();

    void observePlayer();
    void loadStateChanged();
    void playbackStateChanged();
    void playFinished(ui::MoviePlayer::Finish reason);
    bool mayBeOver() const;
    void endEarly();
    void endLesson();
    bool isWanted() const;
    void showState();

    void dealWithPlayEvent(LXPlayerControlView::Event event, double value);
    void playOrPause();
    void seek(double fraction);
    void goBack();

    void startTimer();
    void takePosition();
    void sendStatics(bool isOver = false);
    bool isFinished() const;

    platform::Weak<ui::Screen> screen_;
    ui::ImageView* backImageView_;
    ui::MoviePlayer* player_;
    LXPlayerControlView* controlView_;
    bool isAlone_ = false;
    bool shouldPause_ = false; // what is loading pauses as soon as it could play
    bool goesOn_ = false;      // it played, or was about to, when it left the stage

    std::optional<PlayedLesson> currentItem_;
    platform::LessonHost::Request request_;
    QUrl playUrl_;         // empty until the lesson is loaded
    QUrl damagedDownload_; // the download has failed: the lesson comes from the host
    std::optional<platform::ScreenAwake> awake_;
    platform::Timer stall_; // until a wait is shown
    platform::Timer timeTimer_;
    int totalPlayTime_ = 0; // ticks since the last report, also those of a pause on the stage
    // The lesson goes on at this position after a break.
    double position_ = 0;
    double duration_ = 0; // 0 until it is seen
    platform::Timer retry_;
    int triesInVain_ = 0; // in a row, though the host answered
    double brokeOffAt_ = 0;
};
