#pragma once

#include <vector>

#include "kit/base/core/Bytes.h"

/// Puts the frames of a record behind start codes, for a decoder outside the kit.
class CFlvToH264 {
public:
    enum Mode { Configuration, FrameWithParameters, FrameAlone };

    /// Of a frame, only its slices are taken. Empty for a configuration and after a failure; valid
    /// until the next call.
    Bytes Convert(Mode mode, Bytes payload);

private:
    void ParseConfig(Bytes record);

    std::vector<uint8_t> parameters_;
    std::vector<uint8_t> output_;
};
