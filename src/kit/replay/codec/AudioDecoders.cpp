/*
 * Decodes AAC and Speex packets into 16-bit samples of the one format the caller asked for. Each
 * codec fills the shared buffer samples_ and passes it with its real format to HandOut, which
 * measures the level and converts only where the formats differ. The sound handed out points into
 * buffers of the decoder, so the next Decode overwrites it. FAAD is loaded at run time and opened
 * with the first AAC packet.
 */
#include <neaacdec.h>

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "kit/base/codec/CVmAudioConvert.h"
#include "kit/base/codec/Speex.h"
#include "kit/base/core/CSharedLibrary.h"
#include "kit/base/core/ResultCodes.h"
#include "kit/replay/codec/IVmxAudioDecoder.h"

namespace {

// The header gives only the types of these functions. The addresses are looked up by name at run
// time, so the program doesn't link against FAAD.
struct Faad : CSharedLibrary {
    Faad() : CSharedLibrary("faad", 2) {}

    decltype(NeAACDecOpen)* const open = Find("NeAACDecOpen");
    decltype(NeAACDecInit)* const init = Find("NeAACDecInit");
    decltype(NeAACDecDecode)* const decode = Find("NeAACDecDecode");
    decltype(NeAACDecClose)* const close = Find("NeAACDecClose");
};

const Faad* faad() { return loadLibrary<Faad>(); }

/// What both codecs do with the samples of a packet.
class CAudioDecoder : public IVmxAudioDecoder {
public:
    explicit CAudioDecoder(SoundFormat output) : output_(output) {}

protected:
    // The level is taken from the samples before conversion, so it doesn't depend on the output
    // format.
    int HandOut(SoundFormat format, DecodedSound& sound) {
        const Bytes pcm(reinterpret_cast<const uint8_t*>(samples_.data()), samples_.size() * 2);
        sound = {pcm, ComputeAudioLevel(samples_)};
        // Empty sound must leave here: after a packet without a decoded frame, format was never
        // filled in and can't set up the converter.
        if (pcm.empty() || format == output_) return RESULT_OK;
        if (format != converted_) {
            const int result = converter_.Init(output_.channels, 16, output_.rate, format.channels,
                                               16, format.rate);
            // After a failure converted_ goes back to output_. A format equal to output_ has
            // already returned above, so the next packet differs from converted_ and the setup is
            // tried again.
            converted_ = result == RESULT_OK ? format : output_;
            if (result != RESULT_OK) return result;
        }
        return converter_.Convert(pcm, sound.pcm);
    }

    std::vector<int16_t> samples_;

private:
    const SoundFormat output_;
    SoundFormat converted_ = output_; // what the converter takes; output_ while it isn't set up
    CVmAudioConvert converter_;
};

class CVmxAacCodec final : public CAudioDecoder {
public:
    using CAudioDecoder::CAudioDecoder;
    AudioCodec GetType() const override { return AudioCodec::Aac; }

    int Decode(Bytes packet, DecodedSound& sound) override {
        sound = {};
        if (!decoder_ && !Open(packet)) return RESULT_FAILURE;
        samples_.clear();
        // Only a decoded frame tells: mono has two channels, and HE-AAC twice its announced rate.
        SoundFormat format;
        // A packet may hold several frames. An error ends the loop but keeps the samples of the
        // frames before it, and the call still succeeds, with empty sound if there were none.
        while (!packet.empty()) {
            NeAACDecFrameInfo frame{};
            const auto* samples = static_cast<const int16_t*>(
                faad()->decode(decoder_.get(), &frame, Input(packet), packet.size()));
            // Without the test for 0 bytes the loop would never end.
            if (frame.error || frame.bytesconsumed == 0) break;
            if (samples && frame.samples) {
                // The samples lie in a buffer of the library, so they are copied before the next
                // frame is decoded. The count covers all channels together.
                samples_.insert(samples_.end(), samples, samples + frame.samples);
                format = {static_cast<int>(frame.samplerate), frame.channels};
            }
            // The library may report more bytes than are left, and subspan must not go past the
            // end.
            packet = packet.subspan(std::min<size_t>(frame.bytesconsumed, packet.size()));
        }
        return HandOut(format, sound);
    }

private:
    struct Close {
        void operator()(void* decoder) const { faad()->close(decoder); }
    };

    // The library takes a pointer to changeable bytes, but only reads them.
    static unsigned char* Input(Bytes packet) { return const_cast<unsigned char*>(packet.data()); }

    // Init only looks at the packet to learn the stream's format. Decode then starts at the same
    // first byte, so the first frame is heard too.
    bool Open(Bytes packet) {
        constexpr size_t headerSize = 7;
        if (packet.size() < headerSize || !faad()) return false;
        decoder_.reset(faad()->open());
        unsigned long rate = 0;
        unsigned char channels = 0;
        if (decoder_ &&
            faad()->init(decoder_.get(), Input(packet), packet.size(), &rate, &channels) < 0)
            decoder_.reset();
        return bool(decoder_);
    }

    std::unique_ptr<void, Close> decoder_;
};

class CVmxSpeexCodec final : public CAudioDecoder {
public:
    using CAudioDecoder::CAudioDecoder;
    AudioCodec GetType() const override { return AudioCodec::Speex; }

    int Decode(Bytes packet, DecodedSound& sound) override {
        sound = {};
        if (packet.size() < shortestPacket) return RESULT_FAILURE;
        samples_.clear();
        decoder_.Decode(packet, samples_);
        // Caps a packet at 1920 samples, which is 120 ms at 16000 per second.
        samples_.resize(std::min(samples_.size(), mostSamples));
        return HandOut({16000, 1}, sound);
    }

private:
    static constexpr size_t shortestPacket = 10;
    static constexpr size_t mostSamples = size_t{6} * 320;

    CSpeexDecoder decoder_;
};

} // namespace

// Any value other than Aac gives a Speex decoder.
std::unique_ptr<IVmxAudioDecoder> CreateAudioDecoder(AudioCodec codec, SoundFormat output) {
    if (codec == AudioCodec::Aac) return std::make_unique<CVmxAacCodec>(output);
    return std::make_unique<CVmxSpeexCodec>(output);
}

uint16_t ComputeAudioLevel(std::span<const int16_t> samples) { return speechLevel(samples) * 10; }
