#pragma once

#include <cstdint>
#include <span>
#include <vector>

// A frame is 20 ms of mono speech. Frames follow each other in a packet without filling up bytes.

enum class SpeexBand { Narrow, Wide }; // 8000 and 16000 samples a second

/// The frames of a packet, each as a packet of its own, up to the first that is broken. The library
/// would print a line for every broken one.
std::vector<std::vector<uint8_t>> splitSpeexFrames(std::span<const uint8_t> packet);

class CSpeexEncoder {
public:
    CSpeexEncoder(SpeexBand band, int bitRate);
    CSpeexEncoder(const CSpeexEncoder&) = delete;
    ~CSpeexEncoder();

    /// Makes one packet of the whole frames among the samples, and answers its length. What doesn't
    /// fit is cut.
    size_t Encode(std::span<const int16_t> samples, std::span<uint8_t> packet);

private:
    void* const state_;
    const size_t frameSize_;
};

class CSpeexDecoder {
public:
    explicit CSpeexDecoder(SpeexBand band = SpeexBand::Wide);
    CSpeexDecoder(const CSpeexDecoder&) = delete;
    ~CSpeexDecoder();

    /// Appends the sound of a packet, which may be anything. False when it holds no frame.
    bool Decode(std::span<const uint8_t> packet, std::vector<int16_t>& samples);
    /// Appends a guess at one lost frame.
    void Conceal(std::vector<int16_t>& samples);

private:
    int16_t* AddFrameTo(std::vector<int16_t>& samples) const;

    void* const state_;
    const size_t frameSize_;
};
