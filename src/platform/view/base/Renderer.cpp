#include "platform/view/base/Renderer.h"

#include <QDir>

namespace ui {

static bool hasGraphicsCard() {
    const auto has = [](const char* folder, const QStringList& devices) {
        return !QDir(folder).entryList(devices, QDir::System).isEmpty();
    };
    return has("/dev/dri", {"renderD*"}) || has("/dev", {"nvidia0", "dxg"});
}

bool drawsInSoftware() {
    static const bool inSoftware =
        qEnvironmentVariableIsSet("QT_QUICK_BACKEND")
            ? qgetenv("QT_QUICK_BACKEND") == "software"
            : !qEnvironmentVariableIsSet("QSG_RHI_BACKEND") && !hasGraphicsCard();
    return inSoftware;
}

} // namespace ui
