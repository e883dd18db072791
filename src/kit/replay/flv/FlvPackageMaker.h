#pragma once

#include "kit/replay/flv/CFlvReader.h"
#include "kit/replay/reader/MediaPackage.h"

/// Turns the tags of one stream into what the decoders take.
class FlvPackageMaker {
public:
    /// AAC frames get the header that makes them decodable by themselves.
    void SetAac(bool aac) { aac_ = aac; }
    /// Frames are missing: those that build on them are left out.
    void AfterDamage() { lacksKeyFrame_ = true; }
    bool LacksAacConfiguration() const { return aac_ && aacConfiguration_.empty(); }

    /// Nothing for script data, the configuration of the sound and tags that hold no frame.
    std::optional<MediaPackage> Assign(CVMFlvTag tag);

private:
    std::optional<MediaPackage> AssignAudio(CVMFlvTag tag);

    bool aac_ = false;
    bool lacksKeyFrame_ = false;
    std::string aacConfiguration_;
};
