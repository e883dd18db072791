#include "platform/core/Notifications.h"

#include <QHash>

#include "platform/core/Signal.h"

namespace platform {

static QHash<QString, Signal<>>& signalsByName() {
    static QHash<QString, Signal<>> signals_;
    return signals_;
}

void notify(const QString& name) {
    const auto signal = signalsByName().value(name); // a copy: listeners may observe other names
    signal();
}

void observe(const Living* owner, const QString& name, std::function<void()> listener) {
    signalsByName()[name].connect(owner, std::move(listener));
}

} // namespace platform
