#pragma once

#include <utility>

#include "kit/replay/reader/MediaPackage.h"

/// Keeps, of the video that a seek passes, what the decoder needs to go on from there: the last key
/// frame with its configuration, and all behind it.
class FrameGroup {
public:
    void Add(MediaPackage video) {
        if (video.type == MediaPackage::AvcConfiguration) configuration_ = video;
        if (video.type == MediaPackage::KeyFrame) {
            packages_.clear();
            if (configuration_) packages_.push_back(*configuration_);
        }
        packages_.push_back(std::move(video));
    }

    bool IsEmpty() const { return packages_.empty(); }

    /// The frames take the time of the seek, so that the position never seems to go back.
    PackageList Take(uint32_t time) {
        for (auto& package : packages_)
            if (package.IsFrame()) package.timestamp = time;
        return std::exchange(packages_, {});
    }

private:
    std::optional<MediaPackage> configuration_;
    PackageList packages_;
};
