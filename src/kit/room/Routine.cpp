#include "kit/room/Routine.h"

#include "kit/conference/meeting/IMeeting.h"
#include "kit/media/MediaEngines.h"
#include "kit/room/module/SessionType.h"
#include "kit/room/routine/RoutineCore.h"

namespace {

// Not a RoutinePtr, which would end the routine with the process, after the kits' threads.
IRoutine* instance = nullptr;
bool released = false; // since the heartbeat began

} // namespace

RoutineEngines RoutineEngines::OfProcess() {
    return {.audio =
                [] {
                    return std::shared_ptr<IAudioEngine>(GetAudioEngine(),
                                                         [](auto*) { ReleaseAudioEngine(); });
                },
            .video =
                [] {
                    return std::shared_ptr<IVideoEngine>(GetVideoEngine(),
                                                         [](auto*) { ReleaseVideoEngine(); });
                }};
}

IRoutine* RoutineInstance() {
    if (!instance) {
        logInfo("RoutineInstance");
        instance = CreateRoutine(RoutineEngines::OfProcess()).release();
    }
    return instance;
}

void RoutineRelease() {
    logInfo("RoutineRelease.begin");
    released = true;
    if (IRoutine* routine = std::exchange(instance, nullptr)) routine->Release();
    logInfo("RoutineRelease.end");
}

void RoutineHeartBeat() {
    released = false;
    MeetingHeartBeat();
    // After a release this heartbeat may be the last. The routine ends in the next pass, and what
    // it held in those after.
    for (int pass = 0; released && pass < 3; ++pass) MeetingHeartBeat();
}

void RoutineSetLogLevel(int level) {
    if (level >= LEVEL_ERROR && level <= LEVEL_STATE) CLogWrapper::Instance().SetLevel(level);
}

void RoutineActivateSpeaker() {
    static_cast<RoutineCore*>(RoutineInstance())->GetModule(SESSION_AUDIO);
}
