/*
 * Starts the built application against a local service and an empty home, then looks through the
 * memory map of its process for libraries that should not be loaded yet.
 */
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "local-service/http/Service.h"
#include "support/Started.h"

namespace {

// A direct call of one of their functions is enough to link it again.
TEST(FirstFrame, WaitsForNoLibraryThatItDoesNotShow) {
    const QTemporaryDir home;
    const local::Service service;
    started::useHome(home.path());
    started::useService(service.address(), home.filePath("settings.json"));

    const auto loaded = started::Running(APPLICATION).read("maps");
    // Proves that the map was really read; with an empty one all the absences below would pass.
    ASSERT_TRUE(loaded.contains("/libQt6Quick."));
    for (const QByteArray name :
         {"avcodec", "avutil", "swscale", "swresample", "x264", "speex", "faad", "webrtc",
          "SoundTouch", "pulse", "asound", "mpv", "v4l", "ZXing", "ssl", "crypto", "Qt6WebEngine"})
        EXPECT_FALSE(loaded.contains("/lib" + name)) << name.constData();
}

} // namespace
