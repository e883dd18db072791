#pragma once

#include <chrono>
#include <cstdint>

using namespace std::chrono_literals;

/// A span of time, or a point on the kits' steady clock.
using CTimeValueWrapper = std::chrono::microseconds;

inline constexpr CTimeValueWrapper noTimeLimit = CTimeValueWrapper::max();

/// The clock of all timers, time-outs and ticks. It never jumps when the time of day is set, and
/// goes on while the machine sleeps: who wakes up sees what is long overdue.
CTimeValueWrapper steadyNow();

/// Milliseconds since the kits were started. They wrap after 49.7 days: compare by subtraction.
uint32_t GetTickCount();
void ResetTickCountBase();

/// The time of day, as messages carry it.
uint32_t secondsSince1970();

/// Tests put their own clock here, made from the system's; null gives that back.
void setTickSource(CTimeValueWrapper (*now)());
CTimeValueWrapper systemNow();
