#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "kit/replay/index/DataItem.h"

/// One timed unit on its way from a reader to the player.
struct MediaPackage {
    enum Type { Audio = 8, Data = 18, AvcConfiguration = 201, KeyFrame = 217, InterFrame = 233 };

    uint32_t timestamp = 0;
    Type type = Data;
    std::string
        data{}; // the frame or configuration; with a page or photo, its file if that is read
    std::optional<DataItem> item{};

    static MediaPackage Of(const DataItem& item) { return {item.start, Data, {}, item}; }
    // In place of frames, where a seek leads to and the class has shown nothing yet, or nothing
    // new.
    static MediaPackage NoPicture(uint32_t time) { return {time, KeyFrame}; }
    static MediaPackage SamePicture(uint32_t time) { return {time, InterFrame}; }

    bool IsFrame() const { return type == KeyFrame || type == InterFrame; }
    bool IsNoPicture() const { return type == KeyFrame && data.empty(); }
    bool IsVideo() const { return IsFrame() || type == AvcConfiguration; }
};

using PackageList = std::vector<MediaPackage>;
