#include "platform/media/MoviePlayer.h"

#include <QFile>
#include <QFileInfo>
#include <cmath>

#include "platform/core/Addresses.h"
#include "platform/media/Playback.h"
#include "platform/view/base/QuickWindow.h"
#include "platform/view/base/Window.h"

using namespace std::chrono_literals;
using platform::Playback;

namespace ui {
namespace {

using Stage = Playback::Status::Stage;

platform::Observable<double> sharedVolume(1);

/// Empty for what must not be played: addresses come from outside, and libmpv knows schemes that
/// open devices and other files.
QByteArray sourceOf(const QUrl& url) {
    if (url.isLocalFile())
        return QFile::encodeName(QFileInfo(url.toLocalFile()).absoluteFilePath());
    return platform::isWebAddress(url) ? url.toEncoded() : QByteArray();
}

} // namespace

void MoviePlayer::loadAtRest() {
    static const platform::Living listener;
    static platform::Timer rest;
    Window::shared().willDraw.connect(&listener, [] {
        rest.once(1s, [] {
            Window::shared().willDraw.disconnect(&listener);
            Playback::load();
        });
    });
}

MoviePlayer::MoviePlayer(const QRectF& frame) : PictureSurface(frame), next_(new Playback) {
    sharedVolume.changed.connect(this, [this](double) { sendWishes(); });
    Window::shared().willDraw.connect(this, [this] {
        if (room() != room_) sendWishes();
    });
}

MoviePlayer::~MoviePlayer() = default;

void MoviePlayer::setContentUrl(const QUrl& url) {
    url_ = url;
    if (playback_) stop();
}

void MoviePlayer::prepareToPlay(double from) {
    if (playback_) return;
    duration_ = 0;
    turn_ = std::make_shared<char>();
    open(from);
}

void MoviePlayer::open(double from) {
    playback_ = next_ ? std::move(next_) : std::make_unique<Playback>();
    sendWishes();
    if (from > 0) setCurrentPlaybackTime(from);
    playback_->open(sourceOf(url_), [this] { takeStatus(); });
}

/// Goes on in another playback, which is silent until the sound server answers.
void MoviePlayer::goOn() { open(currentPlaybackTime()); }

void MoviePlayer::play(double from) {
    prepareToPlay(from);
    setPlaybackState(PlaybackState::Playing);
}

void MoviePlayer::pause() {
    if (playbackState_ == PlaybackState::Playing) setPlaybackState(PlaybackState::Paused);
}

void MoviePlayer::stop() {
    close();
    showPicture(QImage());
    setPlaybackState(PlaybackState::Stopped);
}

double MoviePlayer::currentPlaybackTime() const {
    return playback_ ? playback_->status().position : position_;
}

void MoviePlayer::setCurrentPlaybackTime(double seconds) {
    if (!playback_ || !std::isfinite(seconds)) return;
    const double target = std::max(duration_ > 0 ? std::min(seconds, duration_) : seconds, 0.0);
    playback_->wish([target](Playback::Wishes& wishes) { wishes.seek = target; });
}

void MoviePlayer::setCurrentPlaybackRate(double rate) {
    if (!(rate > 0)) return;
    rate_ = rate;
    sendWishes();
}

double MoviePlayer::volume() { return sharedVolume; }
void MoviePlayer::setVolume(double volume) { sharedVolume = std::clamp(volume, 0.0, 1.0); }

void MoviePlayer::takeStatus() {
    const auto status = playback_->status();
    if (status.stage == Stage::HeldUp) return goOn();
    if (status.stage == Stage::Opening && loadState_ != LoadState::Unknown) return; // after goOn()
    const std::weak_ptr turn = turn_;
    const bool wasAwaited = loadState_ != LoadState::Playable || pictureSize().isEmpty();
    if (!status.picture.isNull()) showPicture(status.picture);
    if (wasAwaited && status.stage == Stage::Playable && !status.picture.isNull()) drawAtOnce();
    const double lastDuration = std::exchange(duration_, status.duration);
    if (lastDuration <= 0 && duration_ > 0) durationAvailable();
    if (turn.expired() || status.stage == Stage::Opening) return;

    if (!next_) next_ = std::make_unique<Playback>(); // no sooner, or it would hold this one up
    if (status.stage == Stage::Failed) return finish(Finish::Error);
    const auto state = status.stage == Stage::Stalled ? LoadState::Stalled : LoadState::Playable;
    if (std::exchange(loadState_, state) != state) loadStateChanged();
    if (turn.expired() || playbackState_ != PlaybackState::Playing) return;
    // Asked anew: a listener may have moved away from the end.
    if (playback_->status().stage == Stage::Ended) finish(Finish::Ended);
}

void MoviePlayer::drawAtOnce() {
    if (auto* shownIn = dynamic_cast<QuickWindow*>(window())) shownIn->drawAtOnce();
}

/// The last picture stays.
void MoviePlayer::finish(Finish reason) {
    close();
    if (reason == Finish::Ended) position_ = std::max(position_, duration_);
    const std::weak_ptr turn = turn_;
    setPlaybackState(PlaybackState::Stopped);
    if (!turn.expired()) finished(reason);
}

void MoviePlayer::close() {
    position_ = currentPlaybackTime();
    playback_.reset();
    turn_ = std::make_shared<char>();
    loadState_ = LoadState::Unknown;
}

void MoviePlayer::setPlaybackState(PlaybackState state) {
    if (std::exchange(playbackState_, state) == state) return;
    sendWishes();
    playbackStateChanged();
}

void MoviePlayer::sendWishes() {
    room_ = room();
    if (!playback_) return;
    playback_->wish([this](Playback::Wishes& wishes) {
        wishes.isPaused = playbackState_ != PlaybackState::Playing;
        wishes.rate = rate_;
        wishes.volume = volume();
        wishes.room = room_;
        wishes.enlarges = !scalesForFree();
    });
}

/// Pictures are made no larger than they are shown, and not at all while they aren't.
QSize MoviePlayer::room() const {
    if (!shownIn() || !isVisible()) return {};
    return (bounds().size() * Window::shared().pixelsPerPoint()).toSize();
}

} // namespace ui
