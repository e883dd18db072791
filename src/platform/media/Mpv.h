#pragma once

#include <mpv/client.h>
#include <mpv/render.h>

#include "kit/base/core/CSharedLibrary.h"

namespace platform {

/// libmpv takes several times as long to load as the application takes to start: the first
/// loadLibrary is not for the main thread.
struct Mpv : CSharedLibrary {
    Mpv() : CSharedLibrary("mpv", MPV_CLIENT_API_VERSION >> 16) {}

    decltype(mpv_create)* const create = Find("mpv_create");
    decltype(mpv_set_option_string)* const set_option_string = Find("mpv_set_option_string");
    decltype(mpv_initialize)* const initialize = Find("mpv_initialize");
    decltype(mpv_terminate_destroy)* const terminate_destroy = Find("mpv_terminate_destroy");
    decltype(mpv_command_async)* const command_async = Find("mpv_command_async");
    decltype(mpv_get_property_async)* const get_property_async = Find("mpv_get_property_async");
    decltype(mpv_observe_property)* const observe_property = Find("mpv_observe_property");
    decltype(mpv_set_wakeup_callback)* const set_wakeup_callback = Find("mpv_set_wakeup_callback");
    decltype(mpv_wait_event)* const wait_event = Find("mpv_wait_event");
    decltype(mpv_render_context_create)* const render_context_create =
        Find("mpv_render_context_create");
    decltype(mpv_render_context_set_update_callback)* const render_context_set_update_callback =
        Find("mpv_render_context_set_update_callback");
    decltype(mpv_render_context_update)* const render_context_update =
        Find("mpv_render_context_update");
    decltype(mpv_render_context_render)* const render_context_render =
        Find("mpv_render_context_render");
    decltype(mpv_render_context_free)* const render_context_free = Find("mpv_render_context_free");
};

} // namespace platform
