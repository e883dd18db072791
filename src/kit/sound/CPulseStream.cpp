/*
 * Plays or records one task through the PulseAudio server. Run first turns the connection until it
 * is ready, then alternates between Serve, which moves samples, and Turn, in which the server's
 * answers and callbacks arrive. Everything happens on the thread of Run, so the callbacks share
 * the fields without a lock. Playback opens its stream at once, while recording first lists the
 * microphones and opens one when the list is complete.
 */
#include "kit/sound/CPulseStream.h"

#include <algorithm>
#include <utility>

namespace {

constexpr uint32_t asTheServerLikes = UINT32_MAX;
// 120 ms times the samples per millisecond times two bytes: a rate of 16000, for example, would
// give 120 * 16 * 2 = 3840.
constexpr uint32_t bytesAhead = soundAhead / 1ms * (soundRate / 1000) * sizeof(int16_t);

} // namespace

CPulseStream::CPulseStream(const Pulse& pulse, CSoundTask& task)
    : pulse_(pulse), task_(task), server_(pulse) {}

// A refusal counts only before the server was ready. Once Begin has run the answer is true,
// whatever ended the loop.
bool CPulseStream::Run() {
    while (!server_.IsReady())
        if (!task_.IsWanted() || !server_.Turn()) return !server_.IsRefused();
    Begin();
    while (task_.IsWanted() && Serve() && server_.Turn()) continue;
    return true;
}

void CPulseStream::Begin() {
    if (!task_.Records()) return Open(task_.name.empty() ? nullptr : task_.name.c_str());
    pa_context* const server = server_.GetContext();
    pulse_.setSubscribeCallback(
        server,
        [](pa_context*, pa_subscription_event_type_t, uint32_t, void* self) {
            // Just a flag, so that several events within one turn lead to a single new listing.
            static_cast<CPulseStream*>(self)->hasNews_ = true;
        },
        this);
    constexpr auto news =
        pa_subscription_mask_t(PA_SUBSCRIPTION_MASK_SOURCE | PA_SUBSCRIPTION_MASK_SERVER);
    server_.Ask(pulse_.subscribe(server, news, nullptr, nullptr));
    // Makes the first Serve list the microphones, without waiting for a change.
    hasNews_ = true;
}

// False ends Run. Having no stream is no failure: a recording without a microphone keeps turning
// until news of one comes.
bool CPulseStream::Serve() {
    if (std::exchange(hasNews_, false)) ListMicrophones();
    if (!stream_) return true;
    const pa_stream_state_t state = pulse_.getStreamState(stream_);
    if (state == PA_STREAM_CREATING) return true;
    if (state != PA_STREAM_READY) return false;
    task_.device = CSoundTask::Device::Open;
    return task_.Records() ? Record() : Play();
}

bool CPulseStream::Play() {
    std::vector<int16_t> block(task_.block);
    const size_t size = block.size() * sizeof(int16_t);
    // Writes whole blocks only: room for two and a half takes two, and the rest waits for a later
    // turn. SIZE_MAX is how the server library reports an error here. The write copies the
    // samples, so the block can be used again.
    for (size_t room = pulse_.writableSize(stream_); room >= size && room != SIZE_MAX;
         room -= size) {
        if (!task_.Fill(block)) return false;
        pulse_.write(stream_, block.data(), size, nullptr, 0, PA_SEEK_RELATIVE);
    }
    return true;
}

bool CPulseStream::Record() {
    const void* bytes = nullptr;
    // A size of 0 means that nothing waits, and then nothing may be dropped. A gap has a size but
    // no bytes; it must be dropped like data, or peek would return it again.
    for (size_t size = 0; pulse_.peek(stream_, &bytes, &size) == 0 && size > 0;
         pulse_.drop(stream_)) {
        // There are no bytes where some were lost.
        const size_t count = bytes ? size / sizeof(int16_t) : 0;
        if (!task_.Take({static_cast<const int16_t*>(bytes), count})) return false;
    }
    return true;
}

void CPulseStream::Open(const char* device) {
    const pa_sample_spec format{PA_SAMPLE_S16NE, soundRate, 1};
    const auto block = static_cast<uint32_t>(task_.block * sizeof(int16_t));
    // The server heeds tlength, prebuf and minreq for playback and fragsize for recording, so one
    // set serves both.
    const pa_buffer_attr buffer{.maxlength = asTheServerLikes,
                                .tlength = bytesAhead,
                                .prebuf = asTheServerLikes,
                                .minreq = block,
                                .fragsize = block};
    stream_ = pulse_.newStream(server_.GetContext(), "class", &format, nullptr);
    if (task_.Records()) {
        // When its microphone goes, the server would move the stream to what the loudspeakers play.
        pulse_.connectRecord(stream_, device, &buffer,
                             pa_stream_flags(PA_STREAM_ADJUST_LATENCY | PA_STREAM_DONT_MOVE));
    } else {
        pulse_.connectPlayback(stream_, device, &buffer, PA_STREAM_ADJUST_LATENCY, nullptr,
                               nullptr);
    }
}

// The destructor calls this before server_ is destroyed, so the stream is released while its
// connection still exists.
void CPulseStream::Close() {
    if (!stream_) return;
    pulse_.disconnectStream(stream_);
    pulse_.releaseStream(std::exchange(stream_, nullptr));
}

// Both requests return at once. Their answers come in the order of the requests, so the default
// source is known and the old list is gone before the first source arrives.
void CPulseStream::ListMicrophones() {
    pa_context* const server = server_.GetContext();
    server_.Ask(pulse_.getServerInfo(
        server,
        [](pa_context*, const pa_server_info* info, void* self) {
            auto& stream = *static_cast<CPulseStream*>(self);
            const char* name = info ? info->default_source_name : nullptr;
            stream.defaultSource_ = name ? name : "";
            stream.microphones_.clear(); // their list comes next
        },
        this));
    server_.Ask(pulse_.getSources(
        server,
        [](pa_context*, const pa_source_info* info, int isEnd, void* self) {
            auto& stream = *static_cast<CPulseStream*>(self);
            if (isEnd > 0) stream.FollowMicrophone();
            else if (info && isMicrophone(*info)) stream.microphones_.emplace_back(info->name);
        },
        this));
}

void CPulseStream::FollowMicrophone() {
    // The last match wins: the microphone the task names, else the default one, else the first.
    // With a, b and c present, b the default and c wanted, it takes c, and b once c is gone.
    std::string chosen = microphones_.empty() ? "" : microphones_.front();
    for (const std::string& wanted : {defaultSource_, task_.name})
        if (std::ranges::count(microphones_, wanted) > 0) chosen = wanted;
    if (chosen.empty()) task_.device = CSoundTask::Device::None;
    // An unchanged choice leaves the running stream alone. When no microphone is left, opened_
    // becomes empty, so the same one is opened again when it returns.
    if (chosen == opened_) return;
    Close();
    opened_ = chosen;
    if (!chosen.empty()) Open(chosen.c_str());
}
