#pragma once

#include <mpv/client.h>
#include <mpv/render.h>

#include <QLibrary>

namespace platform {

/// The functions of libmpv. With all that it needs it would take several times as long to load as
/// the application takes to start, so it isn't linked.
class Mpv {
    QLibrary library_{"mpv", MPV_CLIENT_API_VERSION >> 16};
    bool isComplete_ = true;

    template <class Function>
    Function* find(const char* name) {
        const auto function = library_.resolve(name);
        isComplete_ = isComplete_ && function;
        return reinterpret_cast<Function*>(function);
    }

public:
    /// Loads it at the first call, which is not for the main thread. Null where there is none.
    static const Mpv* library() {
        static const Mpv* const mpv = new Mpv;
        return mpv->isComplete_ ? mpv : nullptr;
    }

#define FUNCTION(name) decltype(mpv_##name)* const name = find<decltype(mpv_##name)>("mpv_" #name)
    FUNCTION(create);
    FUNCTION(set_option_string);
    FUNCTION(initialize);
    FUNCTION(terminate_destroy);
    FUNCTION(command_async);
    FUNCTION(get_property_async);
    FUNCTION(observe_property);
    FUNCTION(set_wakeup_callback);
    FUNCTION(wait_event);
    FUNCTION(render_context_create);
    FUNCTION(render_context_set_update_callback);
    FUNCTION(render_context_update);
    FUNCTION(render_context_render);
    FUNCTION(render_context_free);
#undef FUNCTION
};

} // namespace platform
