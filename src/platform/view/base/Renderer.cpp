/*
 * Settles once per process whether drawing is done in software: a renderer named in the
 * environment decides, and only without one do the device files of a graphics card count.
 */
#include "platform/view/base/Renderer.h"

#include "platform/core/DeviceFiles.h"

namespace ui {

static bool hasGraphicsCard() {
    using platform::deviceFiles;
    return !deviceFiles("/dev/dri", {"renderD*"}).isEmpty() ||
           !deviceFiles("/dev", {"nvidia0", "dxg"}).isEmpty();
}

bool drawsInSoftware() {
    static const bool inSoftware =
        qEnvironmentVariableIsSet("QT_QUICK_BACKEND")
            ? qgetenv("QT_QUICK_BACKEND") == "software"
            : !qEnvironmentVariableIsSet("QSG_RHI_BACKEND") && !hasGraphicsCard();
    return inSoftware;
}

} // namespace ui
