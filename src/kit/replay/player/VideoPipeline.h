#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "kit/base/thread/CThreadWrapper.h"
#include "kit/replay/codec/CVmxH264Decoder.h"

/// Decodes video on a thread of its own, for which the main thread never waits: the newest picture
/// is kept until it is taken, and a key frame ends the backlog.
class VideoPipeline {
public:
    struct Picture {
        PictureSize size;
        bool sizeChanged = false;
        std::vector<uint8_t> bytes;
    };

    /// Says on the main thread when there is a picture to take.
    VideoPipeline(int outputType, std::function<void()> onPicture)
        : outputType_(outputType), onPicture_(std::move(onPicture)) {}
    ~VideoPipeline();

    /// Nothing of the record before is decoded or handed out any more.
    void Reset();
    /// No picture of the frames so far is handed out any more.
    void DropPictures();
    /// The next picture counts as one of a new size.
    void ForgetSize();

    void Configure(std::string configuration);
    /// Frames before the first configuration are of no use.
    void Decode(std::string frame, bool keyFrame, bool show);

    /// Exchanges the picture, whose memory is used again, for the one that waits.
    bool Take(Picture& picture);

private:
    struct Decoding;

    const int outputType_;
    const std::function<void()> onPicture_;
    CSmartPointerT<CThreadWrapper> thread_;
    std::shared_ptr<Decoding> decoding_; // of this record; its messages hold it, too
};
