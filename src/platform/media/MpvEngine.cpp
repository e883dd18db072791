#include "platform/media/MpvEngine.h"

#include <QNetworkProxy>
#include <QUrl>
#include <span>

#include "platform/core/DeviceFiles.h"
#include "platform/media/Mpv.h"

namespace platform {
namespace {

constexpr std::pair<const char*, const char*> options[] = {
    {"vo", "libmpv"},
    {"profile", "sw-fast"},
    {"keepaspect",
     "no"}, // pictures are asked for in the movie's shape; rounding would add a border
    {"video-rotate", "no"}, // libmpv aborts where it has to turn a picture in memory
    {"pause", "yes"},
    {"keep-open", "yes"}, // the position at the end tells whether the movie was whole
    {"keep-open-pause", "no"},
    {"hr-seek", "yes"},
    // A frame that came early would hold this thread until its time, and every wish with it.
    {"video-timing-offset", "0"},
    // With a thread for each core, handing out the work would take longer than decoding or scaling
    // a lesson.
    {"vd-lavc-threads", "4"},
    {"zimg-threads", "1"},
    {"audio-fallback-to-null", "yes"},
    {"network-timeout", "15"},
    {"demuxer-max-bytes", "24MiB"}, // minutes of a lesson
    {"demuxer-max-back-bytes", "8MiB"},
    {"demuxer-seekable-cache", "yes"}, // or a file's DataEnd would be unknown
    {"tls-verify", "yes"},
    // Nothing but the one movie: no helper programs, no files beside it, no lists of other movies.
    {"ytdl", "no"},
    {"load-scripts", "no"},
    {"load-stats-overlay", "no"},
    {"load-osd-console", "no"},
    {"load-auto-profiles", "no"},
    {"osd-level", "0"},
    {"autoload-files", "no"},
    {"demuxer", "lavf"},
};

enum Property : quint64 {
    Format,
    Duration,
    Position,
    Turn, // before the size, with which pictures begin
    Width,
    Height,
    WaitsForData,
    IsAtEnd,
    DataEnd,
    IsSeekable,
    IsSeeking
};
constexpr std::tuple<Property, const char*, mpv_format> observed[] = {
    {Format, "file-format", MPV_FORMAT_STRING},
    {Duration, "duration", MPV_FORMAT_DOUBLE},
    {Position, "time-pos", MPV_FORMAT_DOUBLE},
    {Turn, "current-tracks/video/demux-rotation", MPV_FORMAT_DOUBLE},
    {Width, "dwidth", MPV_FORMAT_DOUBLE},
    {Height, "dheight", MPV_FORMAT_DOUBLE},
    {WaitsForData, "paused-for-cache", MPV_FORMAT_FLAG},
    {IsAtEnd, "eof-reached", MPV_FORMAT_FLAG},
    {IsSeekable, "seekable", MPV_FORMAT_FLAG},
};

constexpr quint64 seekTag = 1;
constexpr double nearEnd = 3; // seconds: durations are often a little off
/// Seconds. The first picture may come that much later than second 0, which some play lists then
/// don't know.
constexpr double nearStart = 0.9;

/// A sound server that hangs would hold up the movie, so that plays silently, as without a card.
const char* soundOutput(CSoundServerWatch::Server server) {
    using enum CSoundServerWatch::Server;
    if (server == Answers) return "pulse";
    return server == Silent || deviceFiles("/dev/snd", {"pcm*p"}).isEmpty() ? "null" : "alsa";
}

/// The one that the program's own requests take. libmpv would choose by itself what needs none.
QByteArray proxyFor(const QByteArray& source) {
    const auto proxy =
        QNetworkProxyFactory::proxyForQuery(QNetworkProxyQuery(QUrl::fromEncoded(source)))[0];
    if (proxy.type() != QNetworkProxy::HttpProxy) return "none";
    QUrl url;
    url.setScheme("http");
    url.setHost(proxy.hostName());
    url.setPort(proxy.port());
    url.setUserName(proxy.user(), QUrl::DecodedMode);
    url.setPassword(proxy.password(), QUrl::DecodedMode);
    return url.toEncoded();
}

QByteArray seconds(double time) { return QByteArray::number(time, 'f', 3); }

void call(void* function) { (*static_cast<std::function<void()>*>(function))(); }

/// libmpv leaves the fourth byte of each pixel as it happens to be.
void makeOpaque(QImage& picture) {
    const std::span pixels(reinterpret_cast<QRgb*>(picture.bits()),
                           size_t(picture.sizeInBytes()) / sizeof(QRgb));
    for (QRgb& pixel : pixels) pixel |= 0xff000000;
}

} // namespace

MpvEngine::MpvEngine(std::function<void()> wake)
    : mpv_(loadLibrary<Mpv>()), wake_(std::move(wake)) {
    hasFailed_ = !startCore();
}

MpvEngine::~MpvEngine() {
    watch_.reset();
    if (renderer_) mpv_->render_context_free(renderer_);
    if (core_) mpv_->terminate_destroy(core_);
}

bool MpvEngine::startCore() {
    if (!mpv_) return false;
    core_ = mpv_->create();
    if (!core_) return false;
    for (const auto& [name, value] : options) mpv_->set_option_string(core_, name, value);
    mpv_->set_option_string(core_, "ao", soundOutput(soundsWith_));
    if (mpv_->initialize(core_) < 0) return false;

    mpv_render_param inMemory[] = {
        {MPV_RENDER_PARAM_API_TYPE, const_cast<char*>(MPV_RENDER_API_TYPE_SW)}, {}};
    if (mpv_->render_context_create(&renderer_, core_, inMemory) < 0) return false;
    mpv_->render_context_set_update_callback(renderer_, call, &wake_);
    mpv_->set_wakeup_callback(core_, call, &wake_);
    for (const auto& [which, name, format] : observed)
        mpv_->observe_property(core_, which, name, format);
    return true;
}

void MpvEngine::open(const Playback::Wishes& wishes) {
    const QByteArray source = *wishes.source;
    hasFailed_ = source.isEmpty();
    if (hasFailed_) return;
    watch_.emplace([this](Server server) {
        server_ = server;
        hasNewSound_ = true;
        wake_();
    });
    isRemote_ = !source.startsWith('/');
    if (isRemote_) command({"set", "http-proxy", proxyFor(source)});
    seeking_ = wishes.seek;
    const double start = seeking_.value_or(0);
    command({"loadfile", source, "replace", start < nearStart ? "" : "start=" + seconds(start)});
}

/// Never waits: the core may itself be waiting for this thread to render.
void MpvEngine::command(std::initializer_list<QByteArray> words, quint64 tag) {
    std::vector<const char*> list;
    for (const auto& word : words) list.push_back(word.constData());
    list.push_back(nullptr);
    if (mpv_->command_async(core_, tag, list.data()) < 0) hasFailed_ = true;
}

std::optional<double> MpvEngine::step(const Playback::Wishes& wishes) {
    if (!renderer_ || !wishes.source) return {};
    reached_.reset();
    for (const mpv_event* event; (event = mpv_->wait_event(core_, 0))->event_id;) take(*event);
    apply(wishes);
    render(wishes);
    return reached_;
}

void MpvEngine::apply(const Playback::Wishes& wishes) {
    const bool hasNewSound = hasNewSound_.exchange(false);
    if (const Server server = server_; hasNewSound && server != Server::Hangs) {
        if (std::exchange(soundsWith_, server) != server)
            command({"set", "ao", soundOutput(server)});
        else command({"ao-reload"}); // libmpv stays silent once it has lost its output
    }
    if (hasStarted_ && !seeking_ && wishes.seek && wishes.seek != reached_) {
        seeking_ = wishes.seek;
        const bool lacksStart = isPlayList_ && *seeking_ < nearStart;
        command({"seek", seconds(lacksStart ? nearStart : *seeking_),
                 lacksStart ? "absolute+keyframes" : "absolute"},
                seekTag);
    }
    const auto before = std::exchange(applied_, wishes);
    if (!before) open(wishes);
    if (!before || wishes.rate != before->rate)
        command({"set", "speed", QByteArray::number(wishes.rate)});
    if (!before || wishes.volume != before->volume)
        command({"set", "volume", QByteArray::number(100 * wishes.volume)});
    if (!before || wishes.isPaused != before->isPaused)
        command({"set", "pause", wishes.isPaused ? "yes" : "no"});
}

void MpvEngine::take(const mpv_event& event) {
    switch (event.event_id) {
        case MPV_EVENT_PROPERTY_CHANGE:
        case MPV_EVENT_GET_PROPERTY_REPLY:
            return take(event.reply_userdata, *static_cast<const mpv_event_property*>(event.data));
        case MPV_EVENT_PLAYBACK_RESTART:
            hasStarted_ = true;
            if (seeking_) endSeek();
            return;
        case MPV_EVENT_COMMAND_REPLY:
            // Only where it may be refused: the answer may come from just before the seek begins.
            if (event.reply_userdata == seekTag && (event.error < 0 || !isSeekable_))
                mpv_->get_property_async(core_, IsSeeking, "seeking", MPV_FORMAT_FLAG);
            return;
        case MPV_EVENT_END_FILE: // a movie that merely ends stays open
            hasFailed_ = true;
            return;
        default:
            return;
    }
}

void MpvEngine::take(quint64 which, const mpv_event_property& property) {
    if (property.format == MPV_FORMAT_NONE) return;
    double value = 0;
    if (property.format == MPV_FORMAT_FLAG) value = *static_cast<int*>(property.data);
    if (property.format == MPV_FORMAT_DOUBLE) value = *static_cast<double*>(property.data);
    switch (Property(which)) {
        case Format:
            isPlayList_ = QByteArray(*static_cast<char**>(property.data)) == "hls";
            return;
        case Duration:
            duration_ = value;
            return;
        case Position:
            if (!hasFailed_) position_ = value;
            return;
        case Turn:
            quarterTurns_ = qRound(value / 90);
            return;
        case Width:
            return movieSize_.setWidth(int(value));
        case Height:
            return movieSize_.setHeight(int(value));
        case WaitsForData:
            waitsForData_ = value != 0;
            return;
        case IsAtEnd:
            isAtEnd_ = false;
            if (value != 0)
                mpv_->get_property_async(core_, DataEnd, "demuxer-cache-time", MPV_FORMAT_DOUBLE);
            return;
        case DataEnd: // 0 without any
            if (!seeking_) endData(value);
            return;
        case IsSeekable:
            isSeekable_ = value != 0;
            return;
        case IsSeeking: // a stream that can't be searched goes on where it is
            if (value == 0 && seeking_) reached_ = std::exchange(seeking_, {});
            return;
    }
}

/// To libmpv a file that was cut off or a connection that is lost for good is an end as well, and
/// it may go on to the last second from there.
void MpvEngine::endData(double end) {
    isAtEnd_ = end + nearEnd >= duration_;
    if (isAtEnd_) return;
    hasFailed_ = true;
    position_ = std::max(end, soughtAt_);
}

void MpvEngine::endSeek() {
    position_ = soughtAt_ = *seeking_;
    reached_ = std::exchange(seeking_, {});
    // What libmpv last said about the end may be from before the seek.
    isAtEnd_ = false;
    mpv_->get_property_async(core_, IsAtEnd, "eof-reached", MPV_FORMAT_FLAG);
}

/// Each frame has to be taken, also when nobody looks. It comes when it is time to show it.
void MpvEngine::render(const Playback::Wishes& wishes) {
    const bool liesOnItsSide = quarterTurns_ % 2 != 0;
    const auto turned = [=](const QSize& size) { return liesOnItsSide ? size.transposed() : size; };
    const QSize upright = turned(movieSize_);
    const QSize room = wishes.enlarges ? wishes.room : wishes.room.boundedTo(upright);
    const bool isNew = mpv_->render_context_update(renderer_) & MPV_RENDER_UPDATE_FRAME;
    hasPicture_ = hasPicture_ || isNew; // before the first one, libmpv draws black
    const bool isSeen = hasPicture_ && !room.isEmpty() && !movieSize_.isEmpty();
    const QSize size =
        isSeen ? upright.scaled(room, Qt::KeepAspectRatio).expandedTo({1, 1}) : QSize(1, 1);
    if (!isNew && (!isSeen || size == picture_.size())) return;

    QImage picture(turned(size), QImage::Format_RGB32);
    int sides[] = {picture.width(), picture.height()};
    auto stride = size_t(picture.bytesPerLine());
    int skips = !isSeen;
    int waits = 0;
    mpv_render_param target[] = {{MPV_RENDER_PARAM_SW_SIZE, sides},
                                 {MPV_RENDER_PARAM_SW_FORMAT, const_cast<char*>("bgr0")},
                                 {MPV_RENDER_PARAM_SW_STRIDE, &stride},
                                 {MPV_RENDER_PARAM_SW_POINTER, picture.bits()},
                                 {MPV_RENDER_PARAM_SKIP_RENDERING, &skips},
                                 {MPV_RENDER_PARAM_BLOCK_FOR_TARGET_TIME, &waits},
                                 {}};
    picture_ = {};
    if (mpv_->render_context_render(renderer_, target) < 0 || skips) return;
    makeOpaque(picture);
    picture_ = quarterTurns_ == 0 ? std::move(picture)
                                  : picture.transformed(QTransform().rotate(90 * quarterTurns_));
}

MpvEngine::Stage MpvEngine::stage() const {
    if (hasFailed_) return Stage::Failed;
    if (server_ == Server::Hangs && soundsWith_ == Server::Answers) return Stage::HeldUp;
    if (!hasStarted_) return Stage::Opening;
    if (seeking_) return isRemote_ ? Stage::Stalled : Stage::Playable;
    if (isAtEnd_) return Stage::Ended;
    return waitsForData_ ? Stage::Stalled : Stage::Playable;
}

Playback::Status MpvEngine::status() const { return {stage(), duration_, position_, picture_}; }

} // namespace platform
