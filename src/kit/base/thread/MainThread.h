#pragma once

#include <unistd.h>

/// What is only for the main thread says so at its door: assert(isMainThread()).
inline bool isMainThread() {
    thread_local const bool isMain = gettid() == getpid();
    return isMain;
}
