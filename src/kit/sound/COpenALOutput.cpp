#include "kit/sound/COpenALOutput.h"

namespace {

/// Directs the calls of this thread to a context, which the thread holds as long.
class Current {
public:
    Current(const OpenAL& al, ALCcontext* context) : al_(al) { al.setThreadContext(context); }
    ~Current() { al_.setThreadContext(nullptr); }

private:
    const OpenAL& al_;
};

} // namespace

std::unique_ptr<COpenALOutput> COpenALOutput::Open(const std::string& name) {
    const OpenAL* al = loadLibrary<OpenAL>();
    ALCdevice* device = al ? al->openDevice(name.empty() ? nullptr : name.c_str()) : nullptr;
    if (!device) return nullptr;
    // One source at its own loudness can't be too loud, and the limiter is most of the mixing.
    constexpr ALCint attributes[] = {ALC_OUTPUT_LIMITER_SOFT, ALC_FALSE, 0};
    ALCcontext* context = al->createContext(device, attributes);
    if (!context) {
        al->closeDevice(device);
        return nullptr;
    }
    return std::unique_ptr<COpenALOutput>(new COpenALOutput(*al, device, context));
}

COpenALOutput::COpenALOutput(const OpenAL& al, ALCdevice* device, ALCcontext* context)
    : al_(al), device_(device), context_(context) {
    const Current current(al_, context_);
    al_.genSources(1, &source_);
}

COpenALOutput::~COpenALOutput() {
    {
        const Current current(al_, context_);
        al_.sourceStop(source_);
        FreePlayed();
        al_.deleteSources(1, &source_);
    }
    al_.destroyContext(context_);
    al_.closeDevice(device_);
}

int COpenALOutput::Queue(std::span<const int16_t> samples) {
    const Current current(al_, context_);
    al_.getError();
    ALuint buffer = 0;
    al_.genBuffers(1, &buffer);
    al_.bufferData(buffer, AL_FORMAT_MONO16, samples.data(),
                   static_cast<ALsizei>(samples.size_bytes()), soundRate);

    // A source that is started again begins with the first buffer it has, played or not.
    const bool wasPlaying = Ask(AL_SOURCE_STATE) == AL_PLAYING;
    FreePlayed();
    al_.queueBuffers(source_, 1, &buffer);
    if (const int error = al_.getError()) {
        al_.deleteBuffers(1, &buffer);
        return error;
    }
    if (Ask(AL_SOURCE_STATE) == AL_PLAYING) return 0;

    // It may have run dry just now.
    for (int old = wasPlaying ? Ask(AL_BUFFERS_QUEUED) - 1 : 0; old > 0; --old) {
        al_.unqueueBuffers(source_, 1, &buffer);
        al_.deleteBuffers(1, &buffer);
    }
    al_.sourcePlay(source_);
    return al_.getError();
}

int COpenALOutput::GetQueueLength() {
    const Current current(al_, context_);
    FreePlayed();
    return Ask(AL_BUFFERS_QUEUED);
}

void COpenALOutput::Stop() {
    const Current current(al_, context_);
    al_.sourceStop(source_);
    FreePlayed();
}

int COpenALOutput::Ask(ALenum what) const {
    ALint value = 0;
    al_.getSourceInteger(source_, what, &value);
    return value;
}

void COpenALOutput::FreePlayed() {
    for (int played = Ask(AL_BUFFERS_PROCESSED); played > 0; --played) {
        ALuint buffer = 0;
        al_.unqueueBuffers(source_, 1, &buffer);
        al_.deleteBuffers(1, &buffer);
    }
}
