/*
 * Loads OpenAL at run time and offers its functions as members, so the program needs no link to
 * the library. Each pointer takes its type from the prototype in the OpenAL headers and its
 * address from a lookup by name, so the name inside decltype and the one given to Find have to
 * agree.
 */
#pragma once

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>

#include "kit/base/core/CSharedLibrary.h"

struct OpenAL : CSharedLibrary {
    OpenAL();

    decltype(alcGetString)* const getString = Find("alcGetString");
    decltype(alcGetIntegerv)* const getIntegers = Find("alcGetIntegerv");
    decltype(alcOpenDevice)* const openDevice = Find("alcOpenDevice");
    decltype(alcCloseDevice)* const closeDevice = Find("alcCloseDevice");
    decltype(alcCreateContext)* const createContext = Find("alcCreateContext");
    decltype(alcDestroyContext)* const destroyContext = Find("alcDestroyContext");
    /* Sets the context for the calling thread alone, so streams on different threads can each use
       their own. It is an extension, whose prototype AL_ALEXT_PROTOTYPES makes visible. */
    decltype(alcSetThreadContext)* const setThreadContext = Find("alcSetThreadContext");

    /* Recording works on the device itself and needs no context. */
    decltype(alcCaptureOpenDevice)* const captureOpenDevice = Find("alcCaptureOpenDevice");
    decltype(alcCaptureCloseDevice)* const captureCloseDevice = Find("alcCaptureCloseDevice");
    decltype(alcCaptureStart)* const captureStart = Find("alcCaptureStart");
    decltype(alcCaptureStop)* const captureStop = Find("alcCaptureStop");
    decltype(alcCaptureSamples)* const captureSamples = Find("alcCaptureSamples");

    /* The functions from here on act on the current context, so a thread has to set one first, as
       COpenALOutput does. */
    decltype(alGetError)* const getError = Find("alGetError");
    decltype(alGenSources)* const genSources = Find("alGenSources");
    decltype(alDeleteSources)* const deleteSources = Find("alDeleteSources");
    decltype(alGetSourcei)* const getSourceInteger = Find("alGetSourcei");
    decltype(alSourcePlay)* const sourcePlay = Find("alSourcePlay");
    decltype(alSourceStop)* const sourceStop = Find("alSourceStop");
    decltype(alSourceQueueBuffers)* const queueBuffers = Find("alSourceQueueBuffers");
    decltype(alSourceUnqueueBuffers)* const unqueueBuffers = Find("alSourceUnqueueBuffers");
    decltype(alGenBuffers)* const genBuffers = Find("alGenBuffers");
    decltype(alDeleteBuffers)* const deleteBuffers = Find("alDeleteBuffers");
    decltype(alBufferData)* const bufferData = Find("alBufferData");

    bool IsConnected(ALCdevice* device) const {
        /* Begins as true, so a device whose state can't be queried counts as connected. */
        ALCint connected = ALC_TRUE;
        getIntegers(device, ALC_CONNECTED, 1, &connected);
        return connected;
    }
};
