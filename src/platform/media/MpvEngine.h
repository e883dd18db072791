#pragma once

#include <atomic>

#include "kit/sound/CSoundServerWatch.h"
#include "platform/media/Playback.h"

struct mpv_event;
struct mpv_event_property;
struct mpv_handle;
struct mpv_render_context;

namespace platform {

struct Mpv;

/// What a Playback does with libmpv. Lives on the playback's thread.
class MpvEngine {
public:
    /// `wake` is called from any thread when there is something for step() to do.
    explicit MpvEngine(std::function<void()> wake);
    ~MpvEngine();

    /// Returns the seek that it has completed, if any.
    std::optional<double> step(const Playback::Wishes& wishes);
    Playback::Status status() const;

private:
    using Stage = Playback::Status::Stage;

    bool startCore();
    void open(const Playback::Wishes& wishes);
    void command(std::initializer_list<QByteArray> words, quint64 tag = 0);
    void apply(const Playback::Wishes& wishes);
    void take(const mpv_event& event);
    void take(quint64 which, const mpv_event_property& property);
    void endData(double end);
    void endSeek();
    void render(const Playback::Wishes& wishes);
    Stage stage() const;

    const Mpv* const mpv_;
    std::function<void()> wake_;
    mpv_handle* core_ = nullptr;
    mpv_render_context* renderer_ = nullptr;

    using Server = CSoundServerWatch::Server;
    std::atomic<Server> server_{Server::Silent};
    std::atomic<bool> hasNewSound_ = false;
    Server soundsWith_ = Server::Silent;
    std::optional<CSoundServerWatch> watch_; // while a movie is open

    std::optional<Playback::Wishes> applied_;
    std::optional<double> seeking_;
    std::optional<double> reached_;
    bool isRemote_ = false;
    bool isPlayList_ = false;
    bool hasStarted_ = false;
    bool hasFailed_ = false;
    bool waitsForData_ = false;
    bool isSeekable_ = true; // beyond what is loaded
    bool isAtEnd_ = false;
    double duration_ = 0;
    double position_ = 0;
    double soughtAt_ = 0; // a movie whose data end before that goes on there
    QSize movieSize_;
    int quarterTurns_ = 0; // clockwise, until its pictures stand upright
    bool hasPicture_ = false;
    QImage picture_;
};

} // namespace platform
