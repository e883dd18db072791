#pragma once

#include "kit/media/IAudioEngine.h"
#include "kit/media/IVideoEngine.h"

class ISoundSystem;

// The way into the media engine, on the main thread. Every get needs its release; both engines
// live until the last one. An engine that has lost its own last user stops its devices and threads
// and never calls its sink again.

IAudioEngine* GetAudioEngine();
void ReleaseAudioEngine();

IVideoEngine* GetVideoEngine();
void ReleaseVideoEngine();

// Engines that share nothing, for further participants in the same process.
std::unique_ptr<IAudioEngine> CreateAudioEngine(ISoundSystem& sound);
std::unique_ptr<IVideoEngine> CreateVideoEngine();
