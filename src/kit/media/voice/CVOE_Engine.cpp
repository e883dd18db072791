/*
 * Adds two streams of the application's own sound to the base engine: one goes in with the
 * microphone or instead of it, the other is played on a channel made for it. A stream either pulls
 * samples from the sink through a Source or, with an empty Source, gets them from the Push
 * methods. The play stream can also pull from a wave file.
 */
#include "kit/media/voice/CVOE_Engine.h"

#include <fstream>

namespace {

template <class T>
T readValue(std::istream& file) {
    // At the end of the file the value stays zero, and the caller sees the failure in the stream's
    // state.
    T value{};
    file.read(reinterpret_cast<char*>(&value), sizeof value);
    return value;
}

bool playWaveFile(const std::string& path, CInStream& stream) {
    // Both structs are read straight from the file, so their 8 and 16 bytes must match its
    // little-endian layout without padding.
    struct Chunk {
        char name[4];
        uint32_t size;
        bool is(std::string_view other) const { return other == std::string_view(name, 4); }
    };
    struct Format {
        uint16_t coding, channels;
        int32_t rate, bytesASecond;
        uint16_t frameSize, bits;
    };

    // Shared with the source below, which goes on reading after this function has returned.
    const auto file = std::make_shared<std::ifstream>(path, std::ios::binary);
    if (!readValue<Chunk>(*file).is("RIFF")) return false;
    file->ignore(4);
    Format format{};
    Chunk chunk;
    while (chunk = readValue<Chunk>(*file), *file && !chunk.is("data")) {
        // Chunks are padded to an even length, so one of 25 bytes has the next 26 bytes on. The
        // place is worked out before reading because a format chunk may be longer than Format.
        const auto next =
            file->tellg() + std::streamoff{chunk.size} + std::streamoff{chunk.size % 2};
        if (chunk.is("fmt ")) format = readValue<Format>(*file);
        file->seekg(next);
    }
    // Only uncompressed 16-bit samples are taken. Without a format chunk coding is still 0, which
    // is refused as well.
    if (!*file || format.coding != 1 || format.bits != 16) return false;

    return stream.Start({format.rate, format.channels},
                        [file, left = size_t{chunk.size}](std::span<int16_t> samples) mutable {
                            // left ends the sound with the data chunk, so chunks behind it aren't
                            // played. After that each call reads nothing and answers 0.
                            file->read(reinterpret_cast<char*>(samples.data()),
                                       std::streamsize(std::min(left, samples.size_bytes())));
                            left -= file->gcount();
                            return static_cast<size_t>(file->gcount()) / 2;
                        });
}

} // namespace

CVOE_Engine::CVOE_Engine(ISoundSystem* sound) : CVoiceEngineBase(sound, 1) {
    SetEcFlag(true);
    CreateWriteChann(playChannel_);
    play_ = GetLocalStream(playChannel_);
}

CInStream::Source CVOE_Engine::SourceOf(size_t (IVOE_EngineSink::*read)(std::span<int16_t>),
                                        bool push) {
    if (push) return {};
    // Holds a reference to the member, so a sink set later is used too; the source must not
    // outlive the engine. The local copy makes the check and the call use the same sink.
    return [&sink = sink_, read](std::span<int16_t> samples) {
        IVOE_EngineSink* current = sink;
        return current ? (current->*read)(samples) : 0;
    };
}

int CVOE_Engine::StartInputStream(int rate, int channels, bool mix, bool push) {
    inputReplacesMic_ = !mix;
    return input_.Start({rate, channels}, SourceOf(&IVOE_EngineSink::ReadInputData, push)) ? 0 : -1;
}

int CVOE_Engine::StopInputStream() {
    input_.Stop();
    return 0;
}

int CVOE_Engine::PushInputData(std::span<const int16_t> samples) {
    input_.Write(samples);
    return 0;
}

int CVOE_Engine::ScaleInputStream(float scale) {
    input_.SetScale(scale);
    return 0;
}

int CVOE_Engine::StartPlayStream(int rate, int channels, const std::string& file, bool push) {
    // For a file, its own header gives the rate and channels, and push has no effect.
    const bool started = file.empty() ? play_->Start({rate, channels},
                                                     SourceOf(&IVOE_EngineSink::ReadPlayData, push))
                                      : playWaveFile(file, *play_);
    if (started && StartPlayout(playChannel_) == 0) return 0;
    // The stream may have started although the playout failed, so both are stopped.
    StopPlayStream();
    return -1;
}

int CVOE_Engine::StopPlayStream() {
    play_->Stop();
    return StopPlayout(playChannel_);
}

int CVOE_Engine::PushPlayData(std::span<const int16_t> samples) {
    play_->Write(samples);
    return 0;
}

int CVOE_Engine::ScalePlayStream(float scale) {
    play_->SetScale(scale);
    return 0;
}
