/*
 * Makes 16-bit sounds, from a synthetic voice or a sine, and measures how loud they are and how
 * alike two of them are.
 */
#include "support/media/Speech.h"

#include <cmath>
#include <cstring>
#include <numbers>

Sound soundOf(const std::string& bytes) {
    // An odd last byte is dropped: 5 bytes give 2 samples.
    Sound sound(bytes.size() / 2);
    std::copy_n(bytes.data(), sound.size() * 2, reinterpret_cast<char*>(sound.data()));
    return sound;
}

Sound spokenSentence(const std::string& text) {
    return soundOf(
        outputOf("espeak-ng --stdout '" + text + "' | ffmpeg -v error -i - -ar 16000 -f s16le -"));
}

Sound tone(double hertz, size_t samples, double amplitude) {
    Sound sound(samples);
    for (size_t i = 0; i < samples; ++i)
        sound[i] = int16_t(amplitude * std::sin(2 * std::numbers::pi * hertz * i / soundRate));
    return sound;
}

double loudness(std::span<const int16_t> sound) {
    double energy = 0;
    for (const double sample : sound) energy += sample * sample;
    // The divisor is at least 1, so an empty sound has loudness 0.
    return std::sqrt(energy / std::max<size_t>(sound.size(), 1));
}

double likeness(const Sound& sent, const Sound& heard) {
    constexpr size_t stride = 7; // enough of the samples to tell
    double best = 0;
    for (size_t delay = 0; delay < soundRate / 2; ++delay) {
        // Starting the energies at 1 keeps silence from dividing by zero; it then scores 0.
        double both = 0, first = 1, second = 1;
        for (size_t i = 0; i < sent.size(); i += stride) {
            // Past its end the heard sound counts as silence, so a missing part lowers the score.
            const double a = sent[i], b = i + delay < heard.size() ? heard[i + delay] : 0;
            both += a * b;
            first += a * a;
            second += b * b;
        }
        best = std::max(best, both / std::sqrt(first * second));
    }
    return best;
}
