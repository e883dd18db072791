#pragma once

#include <functional>
#include <memory>

#include "kit/room/IRoutine.h"

class IAudioEngine;
class IVideoEngine;

/// Where a routine gets its engines from, when a module first needs one.
struct RoutineEngines {
    std::function<std::shared_ptr<IAudioEngine>()> audio;
    std::function<std::shared_ptr<IVideoEngine>()> video;

    /// The engines of the process, which serve one routine at a time.
    static RoutineEngines OfProcess();
};

struct RoutineReleaser {
    void operator()(IRoutine* routine) const { routine->Release(); }
};

/// Owns a routine. Its end stops the camera and takes every sink away at once, so they may be
/// deleted next, and drops the connection without leaving. Inside one of the routine's callbacks
/// the rest waits for the next heartbeat.
using RoutinePtr = std::unique_ptr<IRoutine, RoutineReleaser>;

/// Any number of routines may live side by side on the main thread.
RoutinePtr CreateRoutine(RoutineEngines engines);

/// The application's routine, made on first use.
IRoutine* RoutineInstance();
/// The next RoutineInstance is a new one, also inside the same callback. The connections end over
/// the next few heartbeats.
void RoutineRelease();
/// Delivers what waits for the main thread, to all routines. To be called every 20 ms.
void RoutineHeartBeat();
void RoutineSetLogLevel(int level); // 0 (errors) to 3; others are ignored
/// Makes the audio module of the application's routine ahead of its first use.
void RoutineActivateSpeaker();
