// What the sanitisers are told in every test program, however it is started.

/// Qt deletes some of its objects with another size than they were made with.
extern "C" const char* __asan_default_options() { return "new_delete_type_mismatch=0"; }

/// Libraries that keep memory until the process ends, or, as OpenSSL, until a thread has really
/// ended, which is later than Qt says. None of our own code belongs here.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libSDL2\n"
           "leak:libcrypto\n"
           "leak:libQt6WebEngineCore\n"
           "leak:libfontconfig\n"
           "leak:libsrt\n";
}

/// PulseAudio hands its locks between threads with atomics, which the sanitiser doesn't see there.
extern "C" const char* __tsan_default_suppressions() { return "race:libpulse\n"; }
