#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "kit/sound/ISoundSystem.h"

class IIOSAudioEngineSink {
public:
    virtual ~IIOSAudioEngineSink() = default;
    /// Mono at 16000 samples a second, on the capture thread.
    virtual void OnAudioData(std::span<const int16_t> samples) = 0;
};

/// The microphone, for the main thread.
class IIOSAudioEngine {
public:
    virtual ~IIOSAudioEngine() = default;

    /// False when it can't be opened. A running one goes on as it is.
    virtual bool StartCapture() = 0;
    /// PauseCapture and StopCapture wait for a running call of the sink.
    virtual void PauseCapture() = 0;
    virtual void StopCapture() = 0;
    virtual ISoundStream::Device GetMicrophone() const = 0;
};

/// Without devices of its own it takes the machine's.
std::unique_ptr<IIOSAudioEngine> CreateIOSAudioEngine(IIOSAudioEngineSink& sink,
                                                      ISoundSystem* sound = nullptr);
