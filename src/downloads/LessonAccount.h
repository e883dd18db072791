#pragma once

#include "platform/core/Settings.h"
#include "platform/partners/LessonHost.h"

/// Who this application is to the host of the recorded lessons.
inline platform::LessonHost::Account lessonAccount() {
    return {platform::setting("lessonAccount"), platform::setting("lessonKey")};
}
