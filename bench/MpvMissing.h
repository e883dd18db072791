#pragma once

#include <cstdio>
#include <cstdlib>

/// Ends a measurement that can't start the program which our players are measured against.
[[noreturn]] inline void endWithoutMpv() {
    std::fputs("This measurement needs the mpv program: apt-get install mpv\n", stderr);
    std::exit(1);
}
