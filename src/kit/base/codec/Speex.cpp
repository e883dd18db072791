/*
 * Encodes and decodes Speex through a library loaded at run time. The encoder packs whole frames
 * into one packet; the decoder first cuts a packet into frames with splitSpeexFrames, which
 * measures them by the mode bits alone, and then decodes them one by one. Both codec classes hold
 * a state that carries over from frame to frame, so packets must be given in order. Without the
 * library the state is null and the methods do without it.
 */
#include "kit/base/codec/Speex.h"

#include <speex/speex.h>

#include <algorithm>
#include <array>

#include "kit/base/core/CSharedLibrary.h"

namespace {

struct Speex : CSharedLibrary {
    Speex() : CSharedLibrary("speex", 1) {}

    decltype(speex_lib_get_mode)* const lib_get_mode = Find("speex_lib_get_mode");
    decltype(speex_encoder_init)* const encoder_init = Find("speex_encoder_init");
    decltype(speex_encoder_ctl)* const encoder_ctl = Find("speex_encoder_ctl");
    decltype(speex_encoder_destroy)* const encoder_destroy = Find("speex_encoder_destroy");
    decltype(speex_encode_int)* const encode_int = Find("speex_encode_int");
    decltype(speex_decoder_init)* const decoder_init = Find("speex_decoder_init");
    decltype(speex_decoder_destroy)* const decoder_destroy = Find("speex_decoder_destroy");
    decltype(speex_decode_int)* const decode_int = Find("speex_decode_int");
    decltype(speex_bits_init_buffer)* const bits_init_buffer = Find("speex_bits_init_buffer");
    decltype(speex_bits_set_bit_buffer)* const bits_set_bit_buffer =
        Find("speex_bits_set_bit_buffer");
    decltype(speex_bits_insert_terminator)* const bits_insert_terminator =
        Find("speex_bits_insert_terminator");
    decltype(speex_bits_write)* const bits_write = Find("speex_bits_write");
};

// Null when the library can't be loaded. The constructors test this; afterwards a non-null state_
// proves that it is there.
const Speex* speex() { return loadLibrary<Speex>(); }

// How many bits a layer of a frame has, by its mode. The bits that name the mode count.
constexpr std::array<size_t, 9> lowLayerBits{5, 43, 119, 160, 220, 300, 364, 492, 79};
constexpr std::array<size_t, 5> highLayerBits{4, 36, 112, 192, 352};
// 20 ms at 16000 samples a second; the narrow band has half of it, 160.
constexpr size_t widestFrame = 320;

// Call it only once speex() is known to be non-null.
const SpeexMode* modeOf(SpeexBand band) {
    return speex()->lib_get_mode(band == SpeexBand::Wide ? SPEEX_MODEID_WB : SPEEX_MODEID_NB);
}

size_t frameSizeOf(SpeexBand band) {
    return band == SpeexBand::Wide ? widestFrame : widestFrame / 2;
}

/// Up to 8 bits; those behind the end are 0.
unsigned bitsAt(std::span<const uint8_t> bytes, size_t position, int count) {
    const auto byte = [&](size_t index) { return index < bytes.size() ? bytes[index] : 0u; };
    const unsigned pair = byte(position / 8) << 8 | byte(position / 8 + 1);
    // Two bytes are enough, as an offset of up to 7 and 8 bits make 15. For position 6 and 5 bits
    // the shift is 16 - 6 - 5 = 5.
    return pair >> (16 - position % 8 - count) & ((1u << count) - 1);
}

/// The end of the frame that begins at the position, or 0 when it is broken.
size_t endOfFrame(std::span<const uint8_t> packet, size_t position) {
    // A leading 0 and four bits of mode. A leading 1 gives 16 or more, and the terminator 01111
    // gives 15, so both end the packet here.
    const unsigned low = bitsAt(packet, position, 5);
    if (low >= lowLayerBits.size()) return 0;
    position += lowLayerBits[low];
    // A 1 announces a further layer on top of the low one, with three bits of mode. Low mode 5 and
    // high mode 1 make 300 + 36 = 336 bits, or 42 bytes.
    for (int layers = 0; layers < 2 && bitsAt(packet, position, 1); ++layers) {
        const unsigned high = bitsAt(packet, position + 1, 3);
        if (high >= highLayerBits.size()) return 0;
        position += highLayerBits[high];
    }
    // A frame has at least 5 bits, so a valid end is never 0 and the caller's loop always gets on.
    return position <= packet.size() * 8 ? position : 0;
}

} // namespace

std::vector<std::vector<uint8_t>> splitSpeexFrames(std::span<const uint8_t> packet) {
    std::vector<std::vector<uint8_t>> frames;
    for (size_t start = 0, end; (end = endOfFrame(packet, start)); start = end) {
        std::vector<uint8_t>& frame = frames.emplace_back();
        // Shifts the frame to a byte boundary. The last byte may pick up bits of the next frame,
        // which are cleared below: 43 bits fill 6 bytes with 5 to spare, and these become 01111.
        for (size_t at = start; at < end; at += 8) frame.push_back(bitsAt(packet, at, 8));
        // The last byte is filled up as the encoder does it: with a 0, then ones.
        if (const size_t spare = frame.size() * 8 - (end - start))
            frame.back() = (frame.back() >> spare << spare) | ((1 << (spare - 1)) - 1);
    }
    return frames;
}

CSpeexEncoder::CSpeexEncoder(SpeexBand band, int bitRate)
    : state_(speex() ? speex()->encoder_init(modeOf(band)) : nullptr),
      frameSize_(frameSizeOf(band)) {
    if (!state_) return;
    int quality = 8, complexity = 6;
    speex()->encoder_ctl(state_, SPEEX_SET_QUALITY, &quality);
    speex()->encoder_ctl(state_, SPEEX_SET_COMPLEXITY, &complexity);
    // Comes last, because setting the bit rate makes the library choose the quality anew.
    speex()->encoder_ctl(state_, SPEEX_SET_BITRATE, &bitRate);
}

CSpeexEncoder::~CSpeexEncoder() {
    if (state_) speex()->encoder_destroy(state_);
}

size_t CSpeexEncoder::Encode(std::span<const int16_t> samples, std::span<uint8_t> packet) {
    if (!state_) return 0;
    char buffer[1024];
    SpeexBits bits;
    // The bits live in the buffer on the stack, so there is nothing to destroy afterwards.
    speex()->bits_init_buffer(&bits, buffer, sizeof buffer);
    // Samples behind the last whole frame are dropped, not kept for the next call: of 700 in the
    // wide band, 640 are encoded.
    for (; samples.size() >= frameSize_; samples = samples.subspan(frameSize_)) {
        int16_t frame[widestFrame]; // the encoder may write to it
        std::copy_n(samples.begin(), frameSize_, frame);
        speex()->encode_int(state_, frame, &bits);
    }
    speex()->bits_insert_terminator(&bits);
    return static_cast<size_t>(speex()->bits_write(&bits, reinterpret_cast<char*>(packet.data()),
                                                   static_cast<int>(packet.size())));
}

CSpeexDecoder::CSpeexDecoder(SpeexBand band)
    : state_(speex() ? speex()->decoder_init(modeOf(band)) : nullptr),
      frameSize_(frameSizeOf(band)) {}

CSpeexDecoder::~CSpeexDecoder() {
    if (state_) speex()->decoder_destroy(state_);
}

bool CSpeexDecoder::Decode(std::span<const uint8_t> packet, std::vector<int16_t>& samples) {
    if (!state_) return false;
    auto frames = splitSpeexFrames(packet);
    for (std::vector<uint8_t>& frame : frames) {
        SpeexBits bits;
        // The library reads the frame where it lies, without a copy, so frames must outlive the
        // decoding.
        speex()->bits_set_bit_buffer(&bits, frame.data(), static_cast<int>(frame.size()));
        // The result isn't looked at: each frame found adds its 20 ms, whatever the decoder makes
        // of it.
        speex()->decode_int(state_, &bits, AddFrameTo(samples));
    }
    return !frames.empty();
}

void CSpeexDecoder::Conceal(std::vector<int16_t>& samples) {
    int16_t* const frame = AddFrameTo(samples);
    // Null instead of bits tells the decoder that a frame was lost. Without a state the added
    // frame stays silent.
    if (state_) speex()->decode_int(state_, nullptr, frame);
}

// The pointer holds only until the vector grows again, so fetch it anew for each frame.
int16_t* CSpeexDecoder::AddFrameTo(std::vector<int16_t>& samples) const {
    samples.resize(samples.size() + frameSize_);
    return &samples[samples.size() - frameSize_];
}
