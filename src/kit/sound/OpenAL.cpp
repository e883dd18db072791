#include "kit/sound/OpenAL.h"

namespace {

struct Alsa : CSharedLibrary {
    using ErrorHandler = void(const char*, int, const char*, int, const char*, ...);

    Alsa() : CSharedLibrary("asound", 2) {}

    int (*const setErrorHandler)(ErrorHandler*) = Find("snd_lib_error_set_handler");
};

void ignoreError(const char*, int, const char*, int, const char*, ...) {}

} // namespace

// OpenAL tries ALSA, which fills the terminal when there is no sound card. That it fails is enough.
OpenAL::OpenAL() : CSharedLibrary("openal", 1) {
    if (const Alsa* alsa = loadLibrary<Alsa>()) alsa->setErrorHandler(ignoreError);
}
