/*
 * Binds the functions of the PulseAudio client library at run time, so a program using them needs
 * no link to it. `decltype` takes each signature from the header without calling the function, and
 * `Find` looks the symbol up by its name in the library that the base class stands for. The groups
 * follow the objects of the interface: main loop, context with its requests, and streams.
 */
#pragma once

#include <pulse/pulseaudio.h>

#include "kit/base/core/CSharedLibrary.h"

/// What PulseAudio and PipeWire understand.
struct Pulse : CSharedLibrary {
    Pulse() : CSharedLibrary("pulse", 0) {}

    // The base class is constructed before its members, so `Find` can already be called in these
    // initialisers. The compiler doesn't compare the name in quotes with the one in `decltype`:
    // both must be changed together.
    decltype(pa_mainloop_new)* const newLoop = Find("pa_mainloop_new");
    decltype(pa_mainloop_free)* const freeLoop = Find("pa_mainloop_free");
    decltype(pa_mainloop_get_api)* const getApi = Find("pa_mainloop_get_api");
    // One turn of the loop is prepare, poll and dispatch, in this order.
    decltype(pa_mainloop_prepare)* const prepare = Find("pa_mainloop_prepare");
    decltype(pa_mainloop_poll)* const poll = Find("pa_mainloop_poll");
    decltype(pa_mainloop_dispatch)* const dispatch = Find("pa_mainloop_dispatch");

    decltype(pa_context_new)* const newContext = Find("pa_context_new");
    decltype(pa_context_connect)* const connect = Find("pa_context_connect");
    decltype(pa_context_disconnect)* const disconnect = Find("pa_context_disconnect");
    decltype(pa_context_unref)* const releaseContext = Find("pa_context_unref");
    decltype(pa_context_get_state)* const getState = Find("pa_context_get_state");
    decltype(pa_context_errno)* const getError = Find("pa_context_errno");
    decltype(pa_context_subscribe)* const subscribe = Find("pa_context_subscribe");
    decltype(pa_context_set_subscribe_callback)* const setSubscribeCallback =
        Find("pa_context_set_subscribe_callback");
    decltype(pa_context_get_server_info)* const getServerInfo = Find("pa_context_get_server_info");
    decltype(pa_context_get_sink_info_list)* const getSinks = Find("pa_context_get_sink_info_list");
    decltype(pa_context_get_source_info_list)* const getSources =
        Find("pa_context_get_source_info_list");
    // The requests for server info, sinks and sources each return an operation that the caller has
    // to release with this.
    decltype(pa_operation_unref)* const releaseOperation = Find("pa_operation_unref");

    decltype(pa_stream_new)* const newStream = Find("pa_stream_new");
    decltype(pa_stream_unref)* const releaseStream = Find("pa_stream_unref");
    decltype(pa_stream_get_state)* const getStreamState = Find("pa_stream_get_state");
    decltype(pa_stream_connect_playback)* const connectPlayback =
        Find("pa_stream_connect_playback");
    decltype(pa_stream_connect_record)* const connectRecord = Find("pa_stream_connect_record");
    decltype(pa_stream_disconnect)* const disconnectStream = Find("pa_stream_disconnect");
    decltype(pa_stream_writable_size)* const writableSize = Find("pa_stream_writable_size");
    decltype(pa_stream_write)* const write = Find("pa_stream_write");
    // Peeking leaves the data in the buffer. Only `drop` moves on to the next piece, and it must
    // not follow a peek that found the buffer empty.
    decltype(pa_stream_peek)* const peek = Find("pa_stream_peek");
    decltype(pa_stream_drop)* const drop = Find("pa_stream_drop");
};

/// Not what the loudspeakers play, which is offered as a source too.
inline bool isMicrophone(const pa_source_info& source) {
    // A monitor source carries the index of the sink it listens to, while a real input has the
    // invalid index here.
    return source.monitor_of_sink == PA_INVALID_INDEX;
}
