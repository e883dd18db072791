#pragma once

#include <cstdint>

// What a socket is watched for, and what has happened to it.
inline constexpr uint32_t NULL_MASK = 0;
inline constexpr uint32_t ACCEPT_MASK = 0x01;  // OnInput
inline constexpr uint32_t CONNECT_MASK = 0x02; // OnOutput: a connect has succeeded or failed
inline constexpr uint32_t READ_MASK = 0x04;    // OnInput
inline constexpr uint32_t WRITE_MASK = 0x08;   // OnOutput
inline constexpr uint32_t ALL_EVENTS_MASK = 0x3f;
inline constexpr uint32_t CLOSE_MASK = 0x80; // the handler is to be closed

/// The owner of a socket on a network thread, which makes all calls. A handler answers 0 when it is
/// done and -2 when nothing more is there for now; any other answer means that it has failed:
/// it is then unregistered and told so through OnClose.
class IEventHandler {
public:
    virtual ~IEventHandler() = default;
    virtual int GetHandle() const = 0;
    virtual int OnInput(int) { return -1; }
    virtual int OnOutput(int) { return -1; }
    virtual int OnClose(int /*handle*/, uint32_t /*mask*/) { return -1; }
};
