#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kit/base/thread/CThreadWrapper.h"
#include "kit/replay/codec/CVmxH264Decoder.h"

/// Decodes video on a thread of its own, for which the main thread never waits: one picture is
/// kept until it is taken, and a key frame ends the backlog.
class VideoPipeline {
public:
    struct Picture {
        uint32_t timestamp = 0;
        PictureSize size;
        bool sizeChanged = false;
        std::vector<uint8_t> bytes;
    };

    explicit VideoPipeline(int outputType) : outputType_(outputType) {}
    ~VideoPipeline();

    /// Nothing of the record before is decoded or handed out any more.
    void Reset();
    /// No picture of the frames so far is handed out any more.
    void DropPictures();
    /// The next picture counts as one of a new size.
    void ForgetSize();

    void Configure(std::string configuration);
    /// Frames before the first configuration are of no use.
    void Decode(std::string frame, bool keyFrame, uint32_t timestamp, bool show);

    /// Exchanges the picture, whose memory is used again, for the one that waits.
    bool Take(Picture& picture);

private:
    struct Decoding;

    const int outputType_;
    CSmartPointerT<CThreadWrapper> thread_;
    std::shared_ptr<Decoding> decoding_; // of this record; its messages hold it, too
};
