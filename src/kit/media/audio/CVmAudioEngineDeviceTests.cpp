/*
 * Runs the device tests on the voice engine the class itself uses. A Begin method selects a device
 * and starts its channel, and the matching Leave method returns to the active device. The value of
 * test_, which the capture thread also reads, says which test holds the devices. The
 * record-and-play-back test starts as a level test, then moves through Recording, PlayingBack and
 * Finishing, one StepLoopTest call at a time.
 */
#include "kit/media/audio/CSpeakerTest.h"
#include "kit/media/audio/CVmAudioEngine.h"

// One test runs at a time; the level test alone gives way to another test of the microphone.

bool CVmAudioEngine::TestMic(CDevice* microphone, CWaveLevelIndication* levels) {
    if (!BeginMicTest(microphone, levels)) return false;
    test_ = Test::MicLevel;
    return true;
}

bool CVmAudioEngine::StopTestMic() {
    logInfo("CVmAudioEngine StopTestMic");
    if (!CheckInitialized()) return false;
    EndMicTest();
    // A running loop test is only marked by EndMicTest and is taken down by a later step, so the
    // devices are released here for the level test alone.
    if (test_ != Test::MicLevel) return true;
    LeaveMicTest();
    test_ = Test::None;
    return true;
}

bool CVmAudioEngine::TestMic(CDevice* microphone, CDevice* speaker, uint32_t durationMs,
                             CWaveLevelIndication* levels) {
    if (!TestMic(microphone, levels)) return false;
    if (speaker && !BeginSpeakerTest(speaker, levels)) {
        // The state is still MicLevel at this point, so StopTestMic gives the microphone back at
        // once.
        StopTestMic();
        return false;
    }
    speaker_.levels = levels;
    recordingEnd_ = steadyNow() + std::chrono::milliseconds(durationMs);
    testTimer_.Schedule(this, 55ms);
    test_ = Test::Recording;
    return true;
}

void CVmAudioEngine::EndMicTest() {
    // Only marks the end: the next step does the clean-up, so OnTestEnd also follows a test that
    // is stopped early.
    if (IsLoopTestRunning()) test_ = Test::Finishing;
}

bool CVmAudioEngine::TestSpeaker(CDevice* speaker, const std::string& path,
                                 CWaveLevelIndication* levels) {
    logInfo("CVmAudioEngine TestSpeaker");
    if (!CheckInitialized() || test_ != Test::None) return false;
    // Built before the speaker is touched, so an unusable test returns with the devices as they
    // were.
    auto test = std::make_unique<CSpeakerTest>(*voice_, testChannel_, path);
    if (!test->IsUsable() || !BeginSpeakerTest(speaker, levels)) return false;
    test_ = Test::Speaker;
    speakerTest_ = std::move(test);
    speakerTest_->Start();
    return true;
}

bool CVmAudioEngine::StopTestSpeaker() {
    logInfo("CVmAudioEngine StopTestSpeaker");
    if (!speakerTest_) return false;
    // The test holds the engine and the test channel, so it goes before the playout on that
    // channel stops.
    speakerTest_.reset();
    LeaveSpeakerTest();
    test_ = Test::None;
    return true;
}

bool CVmAudioEngine::BeginMicTest(CDevice* microphone, CWaveLevelIndication* levels) {
    logInfo("CVmAudioEngine TestMic");
    // Relies on the order of the enumerators: None and MicLevel pass. If the new test then fails
    // to start, the level test it was to replace ends too.
    if (!CheckInitialized() || test_ > Test::MicLevel) return false;
    if (!Select(mic_, microphone) || voice_->StartReader(sendChannel_) != 0) {
        LeaveMicTest();
        test_ = Test::None;
        return false;
    }
    mic_.tested = microphone;
    mic_.levels = levels;
    return true;
}

bool CVmAudioEngine::BeginSpeakerTest(CDevice* speaker, CWaveLevelIndication* levels) {
    if (!Select(speaker_, speaker) || voice_->StartPlayout(testChannel_) != 0) {
        LeaveSpeakerTest();
        return false;
    }
    speaker_.tested = speaker;
    speaker_.levels = levels;
    return true;
}

void CVmAudioEngine::LeaveMicTest() {
    Select(mic_, mic_.devices->GetActiveDevice());
    // The class and the test share this reader, so it stops only if the class has not started the
    // microphone. Playout has a test channel of its own and needs no such check.
    if (!mic_.started) voice_->StopReader(sendChannel_);
    mic_.tested = nullptr;
    mic_.levels = nullptr;
}

void CVmAudioEngine::LeaveSpeakerTest() {
    voice_->StopPlayout(testChannel_);
    Select(speaker_, speaker_.devices->GetActiveDevice());
    speaker_.tested = nullptr;
    speaker_.levels = nullptr;
}

bool CVmAudioEngine::IsLoopTestRunning() const {
    return test_ >= Test::Recording && test_ <= Test::Finishing;
}

void CVmAudioEngine::StepLoopTest() {
    if (test_ == Test::Finishing) return FinishLoopTest();
    if (test_ == Test::PlayingBack) {
        // Each call plays one packet. With three recorded, the third call empties the queue and
        // sets Finishing, and the fourth cleans up.
        if (!PlayRecordedPacket()) test_ = Test::Finishing;
        return;
    }
    if (steadyNow() <= recordingEnd_) return;
    test_ = Test::PlayingBack;
    // Taking the pointer out keeps FinishLoopTest from sending the closing zero a second time.
    if (auto* levels = std::exchange(mic_.levels, nullptr)) levels->OnMicWave(0);
}

/// Answers whether there are more.
bool CVmAudioEngine::PlayRecordedPacket() {
    std::scoped_lock lock(recordedLock_);
    if (recorded_.empty()) return false;
    voice_->ReceivedRTPPacket(testChannel_, recorded_.front());
    recorded_.pop_front();
    return !recorded_.empty();
}

void CVmAudioEngine::FinishLoopTest() {
    // Copied first because the Leave methods clear both pointers. The callbacks come last, when
    // the devices are released and test_ is None.
    CWaveLevelIndication* micLevels = mic_.levels;
    CWaveLevelIndication* speakerLevels = speaker_.levels;
    testTimer_.Cancel();
    LeaveMicTest();
    LeaveSpeakerTest();
    test_ = Test::None;
    {
        std::scoped_lock lock(recordedLock_);
        // Packets left by a test that ended early must not be played in the next one.
        recorded_.clear();
    }
    if (micLevels) micLevels->OnMicWave(0);
    if (speakerLevels) speakerLevels->OnSpeakerWave(0);
    if (testEvents_) testEvents_->OnTestEnd();
}
