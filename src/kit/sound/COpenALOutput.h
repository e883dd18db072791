#pragma once

#include "kit/sound/ISoundSystem.h"
#include "kit/sound/OpenAL.h"

/// A streaming source on a device and context of its own, so that a class and a replay don't meet.
class COpenALOutput final : public ISoundOutput {
public:
    static std::unique_ptr<COpenALOutput> Open(const std::string& name);
    ~COpenALOutput() override;

    int Queue(std::span<const int16_t> samples) override;
    int GetQueueLength() override;
    void Stop() override;

    bool IsConnected() const { return al_.IsConnected(device_); }

private:
    COpenALOutput(const OpenAL& al, ALCdevice* device, ALCcontext* context);
    int Ask(ALenum what) const;
    void FreePlayed();

    const OpenAL& al_;
    ALCdevice* const device_;
    ALCcontext* const context_;
    ALuint source_ = 0;
};
