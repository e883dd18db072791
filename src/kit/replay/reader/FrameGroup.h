#pragma once

#include <utility>

#include "kit/replay/reader/MediaPackage.h"

/// Keeps, of the media that a seek passes, what the decoder needs to go on from there: the last key
/// frame with its configuration, and the video behind it.
class FrameGroup {
public:
    void Add(MediaPackage package) {
        if (!package.IsVideo()) return;
        if (package.type == MediaPackage::AvcConfiguration) configuration_ = package;
        if (package.type == MediaPackage::KeyFrame) {
            hasKeyFrame_ = true;
            packages_.clear();
            if (configuration_) packages_.push_back(*configuration_);
        }
        packages_.push_back(std::move(package));
    }

    bool HasKeyFrame() const { return hasKeyFrame_; }

    /// The frames take the time of the seek, so that the position never seems to go back.
    PackageList Take(uint32_t time) {
        for (auto& package : packages_)
            if (package.IsFrame()) package.timestamp = time;
        return std::exchange(packages_, {});
    }

private:
    bool hasKeyFrame_ = false;
    std::optional<MediaPackage> configuration_;
    PackageList packages_;
};
