/*
 * Declares the sound helpers and ties an audio engine to a sink that remembers. A Talker registers
 * itself with its engine, which from then on reports packets, levels and device states into the
 * lists. Packets in sent can be handed to the receive() of another Talker.
 */
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "kit/base/core/CDataPackage.h"
#include "kit/media/MediaEngines.h"
#include "support/kit/HandSound.h"
#include "support/kit/Shell.h"

using Sound = std::vector<int16_t>;

Sound soundOf(const std::string& bytes);

/// Some seconds by a synthetic voice.
Sound spokenSentence(const std::string& text = "Today we learn how to find a limit");
// The amplitude has to stay within 32767, the largest sample.
Sound tone(double hertz, size_t samples, double amplitude = 8000);

// The root of the mean square: a long tone of amplitude 8000 comes to about 5657.
double loudness(std::span<const int16_t> sound);
/// Up to 1 for the same wave, at the delay (below half a second) that fits best.
double likeness(const Sound& sent, const Sound& heard);

/// An audio engine with devices of its own, and all that it tells its sink.
struct Talker final : IAudioEngineSink {
    explicit Talker(uint32_t id) {
        engine->SetSrcId(id);
        // The engine keeps reporting to this address. Its const unique_ptr also prevents copying
        // or moving a Talker.
        engine->Init(this, 0);
    }

    int receive(const std::string& packet) {
        return engine->ReceiveData(2, CDataPackage::Copy(packet));
    }

    void OnSendData(CDataPackage& package) override { sent.push_back(package.FlattenPackage()); }
    void OnMicLevelIndication(uint16_t level) override { micLevels.push_back(level); }
    void OnSpeakerLevelIndication(uint32_t source, uint16_t level) override {
        speakerLevels.emplace_back(source, level);
    }
    void OnSpeakerTotalLevelIndication(uint16_t) override {}
    void OnSpeakerDeviceStatusNotify(uint16_t status) override { speakerStatus.push_back(status); }
    void OnMicDeviceStatusNotify(uint16_t status) override { micStatus.push_back(status); }
    void SaveDefaultMic(const std::string& guid) override { defaultMic = guid; }
    // Returns what was saved last, or an empty string before that.
    void QueryDefaultMic(std::string& guid) override { guid = defaultMic; }
    void SaveDefaultSpeaker(const std::string&) override {}
    void QueryDefaultSpeaker(std::string&) override {}

    std::vector<std::string> sent;
    std::vector<int> micLevels, micStatus, speakerStatus;
    std::vector<std::pair<uint32_t, int>> speakerLevels;
    std::string defaultMic;
    HandSound sound;
    // Declared last, so it is made after the sound that it uses and destroyed before the lists
    // that it may report to.
    const std::unique_ptr<IAudioEngine> engine = CreateAudioEngine(sound);
};
