/*
 * Chooses a converter at each Init and passes the formats on to it: the one for planes to Rgb565
 * when the size stays the same, the general one for everything else.
 */
#include "kit/base/codec/CVmVideoColorZoomWrapper.h"

#include "kit/base/codec/CVmVideoColorZoom.h"
#include "kit/base/codec/CVmVideoColorZoom420To565.h"
#include "kit/base/core/CLogWrapper.h"

int CVmVideoColorZoomWrapper::Init(const PictureFormat& source, const PictureFormat& target,
                                   bool flip) {
    const bool sameSize = source.width == target.width && source.height == target.height;
    if (source.color == ColorFormat::Yuv420 && target.color == ColorFormat::Rgb565 && sameSize) {
        logInfo("CVmVideoColorZoomWrapper create 565");
        converter_ = std::make_unique<CVmVideoColorZoom420To565>();
    } else {
        logInfo("CVmVideoColorZoomWrapper create normal srcw ", source.width, " srch ",
                source.height, " dstw ", target.width, " dsth ", target.height, " src color ",
                source.color, " dst color ", target.color);
        converter_ = std::make_unique<CVmVideoColorZoom>();
    }
    // When this fails the new converter stays in place, so later calls still reach it.
    return converter_->Init(source, target, flip);
}
