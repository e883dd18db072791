#pragma once

#include <QUrl>

#include "platform/core/Signal.h"
#include "platform/view/pictures/PictureSurface.h"

namespace platform {
class Playback;
}

namespace ui {

/// Plays a movie and shows it as large as it fits, on a clear background and without controls.
/// Times are seconds. Whoever is told of an event may stop it, play another one or destroy it.
class MoviePlayer : public PictureSurface {
public:
    enum class LoadState { Unknown, Playable, Stalled };
    enum class PlaybackState { Stopped, Playing, Paused };
    enum class Finish { Ended, Error };

    /// Loads what plays movies once the window has stood still for a second. That may take as long
    /// as twenty frames, and whoever starts a thread waits for it.
    static void loadAtRest();

    explicit MoviePlayer(const QRectF& frame = {});
    ~MoviePlayer() override;

    /// A file of any extension, or a file or play list over http(s); all else ends in an error.
    /// Stops the movie before. What is still seen of one that has finished stays until the next is.
    void setContentUrl(const QUrl& url);
    const QUrl& contentUrl() const { return url_; }

    void prepareToPlay(double from = 0); // opens it at that second, unless it is open
    void play(double from = 0);          // the same, and plays it as soon as it is playable
    void pause();
    void stop(); // closes it; that is no finish

    LoadState loadState() const { return loadState_; }
    PlaybackState playbackState() const { return playbackState_; }

    // Position and duration stay as they were after a stop or a finish, until a movie is opened.
    double duration() const { return duration_; } // 0 while unknown
    double currentPlaybackTime() const;
    void setCurrentPlaybackTime(double seconds);
    double currentPlaybackRate() const { return rate_; }
    void setCurrentPlaybackRate(double rate); // at normal pitch; stays for later movies

    static double volume(); // of all movies, 0 to 1
    static void setVolume(double volume);

    platform::Signal<> durationAvailable;
    platform::Signal<> loadStateChanged;
    platform::Signal<> playbackStateChanged;
    platform::Signal<Finish> finished; // the movie has stopped by then

private:
    void takeStatus();
    void drawAtOnce();
    void open(double from);
    void goOn();
    void finish(Finish reason);
    void close();
    void setPlaybackState(PlaybackState state);
    void sendWishes();
    QSize room() const;

    QUrl url_;
    std::unique_ptr<platform::Playback> playback_; // null while no movie is open
    std::unique_ptr<platform::Playback> next_;     // gets ready for the movie to come
    std::shared_ptr<const void> turn_;             // replaced whenever a movie is opened or closed
    LoadState loadState_ = LoadState::Unknown;
    PlaybackState playbackState_ = PlaybackState::Stopped;
    double duration_ = 0;
    double position_ = 0; // where the movie was closed
    double rate_ = 1;
    QSize room_;
};

} // namespace ui
