#pragma once

#include <memory>
#include <vector>

#include "kit/base/core/Bytes.h"

class CH264Decoder;

struct PictureSize {
    uint32_t width = 0;
    uint32_t height = 0;

    bool operator==(const PictureSize&) const = default;
};

/// Turns the frames of a record into pictures of the layout that the screen wants. One thread uses
/// it.
class CVmxH264Decoder {
public:
    /// Takes the video raw type of SetOfflinePlayEnv.
    explicit CVmxH264Decoder(int outputType);
    ~CVmxH264Decoder();

    /// The same configuration once more changes nothing.
    void SetAVG(Bytes configuration);

    int DecodeFrame(Bytes frame, bool keyFrame);
    /// Converts the picture of the frame that was decoded last. Empty when that fails.
    Bytes GetPicture();
    PictureSize GetSize() const { return size_; }

private:
    const int outputType_;
    std::unique_ptr<CH264Decoder> decoder_;
    std::vector<uint8_t> configuration_;
    PictureSize size_;
};
