/*
 * Keeps one signal for each observed name and passes listeners an untyped pointer, so that events
 * with and without a value share one table.
 */
#include "platform/core/Notifications.h"

#include <QHash>

#include "platform/core/Signal.h"

namespace platform {

static QHash<QString, Signal<const void*>>& signalsByName() {
    static QHash<QString, Signal<const void*>> signals_;
    return signals_;
}

void untyped::notify(const QString& name, const void* value) {
    const auto signal = signalsByName().value(name); // a copy: listeners may observe other names
    signal(value);
}

void untyped::observe(const Living* owner, const QString& name,
                      std::function<void(const void*)> listener) {
    signalsByName()[name].connect(owner, std::move(listener));
}

// Null stands for "no value": listeners that expect one skip the call, while those by bare name
// still run.
void notify(const QString& name) { untyped::notify(name, nullptr); }

void observe(const Living* owner, const QString& name, std::function<void()> listener) {
    untyped::observe(owner, name, [listener = std::move(listener)](const void*) { listener(); });
}

} // namespace platform
