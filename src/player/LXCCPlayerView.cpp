/*
 * Plays the current lesson from its finished download or from an address asked of the host, and
 * counts the time watched. startPlayItem() sets the lesson, loadVideo() picks the source, and
 * resetViewContent() hands playUrl_ to the movie player, whose signals come back through
 * observePlayer(). What the student does arrives in dealWithPlayEvent(). An empty playUrl_ means
 * that the next play has to load again, while position_ and duration_ outlive a break, so that a
 * new try goes on where the last one ended. Reports must go out before the lesson is replaced or
 * the movie closed, as they need both.
 */
#include "player/LXCCPlayerView.h"

#include <QFile>

#include "api/client/UserDataCenter.h"
#include "app/views/PlainLook.h"
#include "downloads/LXDownloadingItems.h"
#include "downloads/LessonAccount.h"
#include "platform/core/Addresses.h"
#include "platform/core/Callback.h"
#include "platform/partners/Partners.h"
#include "platform/view/screens/Dialogs.h"

using namespace std::chrono_literals;
using LoadState = ui::MoviePlayer::LoadState;
using PlaybackState = ui::MoviePlayer::PlaybackState;

namespace {

// The unit of totalPlayTime_: 10 ticks are a second, 600 a minute.
constexpr auto tick = 100ms;
constexpr double nearTheEnd = 5;    // seconds; who leaves there has seen it all
constexpr double nearlyAll = 0.85;  // of a lesson that may be shorter than its list says
constexpr double mostMissing = 120; // seconds of such a lesson
constexpr auto retryPause = 3s;     // before a lesson that broke off is asked for again
constexpr int mostTries = 10;       // when the host answers, but the lesson doesn't come

/// The address of the default quality, or else of the first one. Empty unless it is on the web.
QUrl playUrlOf(const QVariantMap& info) {
    const auto qualities = info["qualities"].toList();
    const auto chosen = std::ranges::find(qualities, info["defaultquality"], [](auto& entry) {
        return entry.toMap().value("quality");
    });
    // value(0) of an empty list is an invalid entry, which turns into an empty map, an empty text
    // and at last an empty address.
    const auto entry = chosen != qualities.end() ? *chosen : qualities.value(0);
    const QUrl url(entry.toMap().value("playurl").toString());
    return platform::isWebAddress(url) ? url : QUrl();
}

/// The file of a downloaded lesson. Empty unless that is whole and still there.
QUrl downloadOf(const QString& ccid) {
    const auto& store = LXDownloadingItems::downloadItemCenter();
    const auto record = store.item(ccid);
    if (!record || !record->isFinished()) return {};
    const auto path = *store.lessonPath(ccid);
    return QFile::exists(path) ? QUrl::fromLocalFile(path) : QUrl();
}

} // namespace

LXCCPlayerView::LXCCPlayerView(ui::Screen* screen, const QRectF& frame)
    : View(frame),
      screen_(screen),
      backImageView_(plain::addFilling<ui::ImageView>(this)),
      player_(plain::addFilling<ui::MoviePlayer>(this)),
      controlView_(plain::addFilling<LXPlayerControlView>(this)) {
    setBackgroundColor(Qt::black);
    backImageView_->setImage(ui::Image::named("videoBackImage.jpg"));
    controlView_->playerEvent = [this](auto event, double value) {
        dealWithPlayEvent(event, value);
    };
    observePlayer();
    // A screen that is covered or left takes its views out of full screen by itself.
    connect(this, &QQuickItem::parentChanged, this, [this] {
        // Checked afterwards and not amid the change of parent, as halfScreen() may take the view
        // out of its parent altogether.
        platform::later(this, [this] {
            const bool isLeft = isFullScreen() && screen_ && screen_->fullScreenView() != this;
            // A lone player that waits for the stage stays in its full screen state: halfScreen()
            // would remove it, and returnToStage() could not show it again.
            if (isLeft && !(isAlone_ && Stage::shared().waitsFor(this))) halfScreen();
        });
    });
}

LXCCPlayerView::~LXCCPlayerView() {
    // QQuickItem's destructor clears the parent and signals that too, when the members of this
    // class are gone already.
    disconnect(this, &QQuickItem::parentChanged, this, nullptr);
    sendStatics();
}

LXCCPlayerView* LXCCPlayerView::playInFullScreen(ui::Screen* screen, const PlayedLesson& item,
                                                 bool isStartNow) {
    auto* page = screen->view();
    auto* player = page->add<LXCCPlayerView>(screen, QRectF(page->bounds().center(), QSizeF(1, 1)));
    // From here on halfScreen() ends the player as well, so the returned pointer is good only
    // until the student leaves full screen.
    player->isAlone_ = true;
    player->controlView_->hideFullScreenButton();
    player->startPlayItem(item, isStartNow);
    player->doForceScreenRotate();
    return player;
}

// The stage

void LXCCPlayerView::leaveStage() {
    // Asked before pausePlay(), which sets shouldPause_ and so makes isWanted() false.
    goesOn_ = isWanted();
    pausePlay();
    timeTimer_.stop(); // the time until it plays again isn't watched
}

void LXCCPlayerView::returnToStage() {
    if (isAlone_ && screen_) screen_->showFullScreen(this, ui::Screen::Turn::Right);
    if (!std::exchange(goesOn_, false)) return;
    shouldPause_ = false;
    // playOrPause() is a toggle and would stop a movie that already plays.
    if (player_->playbackState() != PlaybackState::Playing) playOrPause();
}

// Loading

void LXCCPlayerView::startPlayItem(const PlayedLesson& item, bool isStartNow) {
    // The time counted so far belongs to the lesson before, so it is reported while currentItem_
    // and the movie are still that lesson's.
    sendStatics();
    closeMovie();
    position_ = duration_ = brokeOffAt_ = 0;
    damagedDownload_.clear();
    currentItem_ = item;
    controlView_->setTitle(item.title);
    controlView_->setHasVideo(!item.ccid.isEmpty());
    if (isStartNow) loadVideo();
}

void LXCCPlayerView::loadVideo() {
    // The student may press play while a retry is pending; without this the lesson would be loaded
    // a second time.
    retry_.stop();
    shouldPause_ = false;
    if (!currentItem_ || currentItem_->ccid.isEmpty()) {
        showState();
        return ui::show(this, ui::Alert{"提示", "没有可以播放的视频", {"OK"}});
    }
    Stage::shared().enter(this);
    playUrl_ = downloadOf(currentItem_->ccid);
    // Sends a download that has failed to the host instead. When both addresses are empty this
    // changes nothing.
    if (playUrl_ == damagedDownload_) playUrl_.clear();
    if (playUrl_.isEmpty()) loadPlayUrls();
    else resetViewContent();
}

void LXCCPlayerView::loadPlayUrls() {
    request_ = platform::Partners::shared().lessons->requestPlayInfo(
        lessonAccount(), currentItem_->ccid, 10s,
        weakly(this, [this](const auto& info) { takePlayInfo(info); }));
    // Comes after request_ is set, since isWanted() counts the request and the controls then show
    // the wait.
    showState();
}

void LXCCPlayerView::takePlayInfo(const platform::LessonHost::PlayInfo& info) {
    request_.reset();
    // A missing status would read as 0, which means success, so its presence is checked first. No
    // info at all is no refusal: the host didn't answer.
    const bool isRefused =
        info && (!info->contains("status") || info->value("status").toInt() != 0);
    playUrl_ = info && !isRefused ? playUrlOf(*info) : QUrl();
    if (!playUrl_.isEmpty()) return resetViewContent();
    // The download broke off near its end and the host has nothing to offer in its place, so the
    // lesson counts as seen, without an alert or another try.
    if (!damagedDownload_.isEmpty() && mayBeOver()) return endEarly();
    if (isRefused) {
        showState();
        const auto message = currentItem_->ccid + " " + info->value("status").toString() + ":" +
                             info->value("statusinfo").toString();
        return ui::show(this, ui::Alert{"提示", message, {"OK"}});
    }
    // Only tries that the host answered count towards mostTries; a lost connection is waited out.
    if (!info) triesInVain_ = 0;
    breakOff(retryPause);
}

void LXCCPlayerView::resetViewContent() {
    player_->setContentUrl(playUrl_);
    player_->play(position_);
}

/// A lesson that has been seen is asked for until it is there again: connections come back.
void LXCCPlayerView::breakOff(std::chrono::milliseconds pause) {
    playUrl_.clear(); // the address may have expired: the next try asks for a new one
    timeTimer_.stop();
    // While paused there is neither a retry nor a message: playUrl_ is empty, so the next tap on
    // play loads again.
    if (!shouldPause_) {
        // A lesson that never opened has no duration and isn't retried. With nine tries in vain
        // there is one more, with ten there is the message.
        const bool goesOn = duration_ > 0 && triesInVain_ < mostTries;
        if (goesOn) retry_.once(pause, [this] { loadVideo(); });
        else ui::toast("加载失败, 请重新加载");
    }
    showState();
}

void LXCCPlayerView::pausePlay() {
    // A request under way isn't cancelled. Its lesson still loads, and loadStateChanged() then
    // pauses it.
    shouldPause_ = true;
    retry_.stop();
    player_->pause();
    showState();
}

void LXCCPlayerView::stopPlay() {
    sendStatics();
    closeMovie();
    showState();
}

// Leaves position_, duration_ and currentItem_ alone, so a lesson that was stopped goes on from
// the same place.
void LXCCPlayerView::closeMovie() {
    request_.reset();
    retry_.stop();
    timeTimer_.stop();
    playUrl_.clear();
    player_->stop();
    backImageView_->setHidden(false);
    controlView_->updateSchedule(0, 0);
}

// What the movie tells

void LXCCPlayerView::observePlayer() {
    player_->durationAvailable.connect(this, [this] {
        startTimer();
        controlView_->playerStartPlay();
        controlView_->updateSchedule(player_->currentPlaybackTime(), player_->duration());
    });
    player_->loadStateChanged.connect(this, [this] { loadStateChanged(); });
    player_->playbackStateChanged.connect(this, [this] { playbackStateChanged(); });
    player_->finished.connect(this, [this](auto reason) { playFinished(reason); });
}

void LXCCPlayerView::loadStateChanged() {
    // A seek whose data are there is over by then.
    if (player_->loadState() == LoadState::Stalled)
        return stall_.once(300ms, [this] { showState(); });
    // A stall of 100 ms, say, is over before the delayed showState() runs.
    stall_.stop();
    showState();
    backImageView_->setHidden(true); // or it would show beside a narrow movie
    if (shouldPause_) return pausePlay();
    call(onEvent, Event::Plays);
}

void LXCCPlayerView::playbackStateChanged() {
    showState();
    const bool isPlaying = player_->playbackState() == PlaybackState::Playing;
    if (isPlaying) {
        // If the duration isn't known yet, durationAvailable starts the timer instead.
        if (player_->duration() > 0) startTimer();
        awake_.emplace();
    } else {
        awake_.reset();
    }
    // Going on after a pause need not change the load state, so loadStateChanged() alone would
    // miss it. The owner may hear of Plays more than once.
    if (isPlaying && player_->loadState() == LoadState::Playable) call(onEvent, Event::Plays);
}

void LXCCPlayerView::playFinished(ui::MoviePlayer::Finish reason) {
    takePosition();
    if (reason == ui::MoviePlayer::Finish::Ended) return endLesson();
    // Compares with the last break and remembers this one. After a break at 300 s, one at 300.4 s
    // is no progress, but one at 340 s is, and the count of vain tries starts anew.
    const bool hasMovedOn = std::abs(position_ - std::exchange(brokeOffAt_, position_)) > 1;
    const bool hasOpened = player_->duration() > 0 || !damagedDownload_.isEmpty();
    // It was opened again and broke off at the same place near the end, so nothing more is coming.
    if (!hasMovedOn && hasOpened && mayBeOver()) return endEarly();
    if (playUrl_.isLocalFile()) damagedDownload_ = playUrl_;
    triesInVain_ = hasMovedOn ? 0 : triesInVain_ + 1;
    // Near the end it is opened again at once, to find out quickly whether anything follows;
    // elsewhere the host gets a pause.
    breakOff(hasMovedOn && mayBeOver() ? 0s : retryPause);
}

/// Whether a lesson that has broken off may merely be shorter than its list says. It is over if
/// nothing more comes when it is opened again.
bool LXCCPlayerView::mayBeOver() const {
    // The stricter limit holds: 880 s for a lesson of 1000 s (850 or 880), 510 s for one of 600 s
    // (510 or 480). With no duration and position 0 it is false.
    return !shouldPause_ && position_ > std::max(nearlyAll * duration_, duration_ - mostMissing);
}

void LXCCPlayerView::endEarly() {
    // Played again, the lesson tries its download first once more, as the empty playUrl_ leads
    // playOrPause() to loadVideo().
    damagedDownload_.clear();
    playUrl_.clear();
    showState();
    endLesson();
}

void LXCCPlayerView::endLesson() {
    // Stopped first, or the next tick could write the player's position over the 0 set below.
    timeTimer_.stop();
    sendStatics(true); // the program may end before another lesson begins
    position_ = 0;     // where it begins when it is played again
    auto& store = LXDownloadingItems::downloadItemCenter();
    store.setWatchState(currentItem_->vid, WatchState::ToTheEnd);
    store.savePlayStatus();
    call(onEvent, Event::PlayFinish);
}

/// Whether it plays, or is about to.
bool LXCCPlayerView::isWanted() const {
    return !shouldPause_ &&
           (request_ || retry_.isRunning() || player_->playbackState() == PlaybackState::Playing);
}

void LXCCPlayerView::showState() {
    using enum LXPlayerControlView::ButtonStatus;
    const bool isBusy = isWanted() && player_->loadState() != LoadState::Playable;
    controlView_->showHUD(isBusy);
    controlView_->updatePlayButtonStatus(isBusy ? Busy : isWanted() ? Playing : Paused);
}

// What the student does

void LXCCPlayerView::dealWithPlayEvent(LXPlayerControlView::Event event, double value) {
    using enum LXPlayerControlView::Event;
    switch (event) {
        case PlayOrPause:
            return playOrPause();
        case FullScreen:
            return isFullScreen() ? halfScreen() : doForceScreenRotate();
        case Speed:
            return player_->setCurrentPlaybackRate(value);
        case SliderMoving:
            // Nothing is loaded, so there is no duration to turn the fraction into seconds.
            if (player_->loadState() == LoadState::Unknown) return;
            controlView_->updateSchedule(value * player_->duration(), player_->duration());
            // Its ticks would pull the slider back to where the movie plays. The movie itself
            // moves only at SliderDone, and seek() starts the timer again.
            return timeTimer_.stop();
        case SliderDone:
            return seek(value);
        case Clock:
            return value != 0 ? startTimer() : timeTimer_.stop();
        case Back:
            return goBack();
        case Correct:
            return call(onEvent, Event::Correct);
    }
}

void LXCCPlayerView::playOrPause() {
    if (player_->playbackState() == PlaybackState::Playing) return pausePlay();
    if (playUrl_.isEmpty()) return loadVideo();
    Stage::shared().enter(this);
    shouldPause_ = false;
    // A stopped movie has to be opened again, at position_; a paused one just goes on.
    if (player_->playbackState() == PlaybackState::Stopped) resetViewContent();
    else player_->play();
}

void LXCCPlayerView::seek(double fraction) {
    if (player_->playbackState() == PlaybackState::Stopped) {
        // The last duration seen serves here: 0.25 of 1200 s starts at 300 s. If none was seen,
        // the lesson starts at 0.
        position_ = fraction * duration_;
        return loadVideo();
    }
    Stage::shared().enter(this);
    shouldPause_ = false;
    player_->setCurrentPlaybackTime(fraction * player_->duration());
    player_->play();
    startTimer();
}

void LXCCPlayerView::goBack() {
    // The first step back only leaves full screen. A lone player ends with that, and its owner
    // gets no Event::Back.
    if (isFullScreen()) return halfScreen();
    stopPlay();
    call(onEvent, Event::Back);
}

void LXCCPlayerView::doForceScreenRotate() {
    if (isFullScreen() || !screen_) return;
    controlView_->setIsFullScreen(true);
    screen_->showFullScreen(this, ui::Screen::Turn::Right);
}

void LXCCPlayerView::halfScreen() {
    if (!isFullScreen()) return;
    // Cleared before the screen lets go of the view, so that the check on parentChanged doesn't
    // call this method again.
    controlView_->setIsFullScreen(false);
    if (screen_ && screen_->fullScreenView() == this) screen_->leaveFullScreen(!isAlone_);
    if (!isAlone_) return;
    // Reports while the movie still knows its position; the view goes right after.
    stopPlay();
    removeFromSuperview();
}

// Statistics

void LXCCPlayerView::startTimer() {
    if (timeTimer_.isRunning()) return;
    if (currentItem_ && currentItem_->student.isEmpty()) // a guest may have signed in since
        currentItem_->student = UserDataCenter::defaultCenter().signedInUid();
    timeTimer_.every(tick, [this] {
        ++totalPlayTime_;
        takePosition();
        // True at ticks 600, 1200 and so on, that is once a minute, counted from the last report.
        if (currentItem_ && totalPlayTime_ * tick % 1min == 0s)
            currentItem_->keep(int(totalPlayTime_ * tick / 1s), isFinished(), life());
        controlView_->updateSchedule(player_->currentPlaybackTime(), player_->duration());
    });
}

void LXCCPlayerView::takePosition() {
    // Without an open movie the position reached so far must stay, as the next try starts from it.
    if (player_->duration() <= 0) return;
    position_ = player_->currentPlaybackTime();
    duration_ = player_->duration();
}

void LXCCPlayerView::sendStatics(bool isOver) {
    // Taking the count sets it to 0, so stopPlay() followed by the destructor reports the time
    // once. 754 ticks are sent as 75 seconds.
    const auto played = std::exchange(totalPlayTime_, 0) * tick;
    if (played == 0s || !currentItem_) return;
    takePosition();
    // isOver is for a lesson that ended short of its listed duration, which isFinished() would not
    // accept.
    currentItem_->report(int(played / 1s), position_, isOver || isFinished());
}

bool LXCCPlayerView::isFinished() const {
    // Of 600 s, 595.5 is enough and 595 is not. An unknown duration is never finished.
    return duration_ > 0 && position_ + nearTheEnd > duration_;
}
