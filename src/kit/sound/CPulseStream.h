#pragma once

#include "kit/sound/CPulseConnection.h"
#include "kit/sound/CSoundTask.h"

/// A stream of the sound server. What is played goes along when another device becomes the default.
class CPulseStream {
public:
    CPulseStream(const Pulse& pulse, CSoundTask& task);
    ~CPulseStream() { Close(); }

    /// Serves the task until it ends, or the server or its device goes away. False when there is no
    /// server.
    bool Run();

private:
    void Begin();
    bool Serve();
    bool Play();
    bool Record();
    void Open(const char* device);
    void Close();
    void ListMicrophones();
    void FollowMicrophone();

    const Pulse& pulse_;
    CSoundTask& task_;
    CPulseConnection server_;
    pa_stream* stream_ = nullptr;

    bool hasNews_ = false; // of the sources
    std::string opened_;
    std::string defaultSource_;
    std::vector<std::string> microphones_;
};
