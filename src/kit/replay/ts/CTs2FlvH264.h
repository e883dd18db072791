#pragma once

#include "kit/replay/reader/MediaPackage.h"

/// Packs the units of a transport stream as FLV has them, so that one decoder serves both.
class CTs2FlvH264 {
public:
    /// A slice gives a frame or its part, a parameter set the configuration once there is one of
    /// each kind. The package has no time yet.
    std::optional<MediaPackage> Transfer(int nalType, const std::string& unit);

private:
    std::optional<MediaPackage> Configuration() const;

    std::string sps_;
    std::string pps_;
};
