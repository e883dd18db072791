#pragma once

#include <cstdint>
#include <span>

// Colours are those of ColorFormat (kit/base/codec/IColorSpaceZoom.h). Rows have no gaps.

/// What is asked of a camera, and what a picture of it is.
struct VideoCaptureParam {
    int Width = 0;
    int Height = 0;
    int colorFormat = -1; // any
    int reserved = 0;
    int bitCount = 0;
    int qualityMode = 3; // 2 or 3
    int frameRate = 0;
};

struct VideoEngineSettings {
    VideoCaptureParam capture;
    int sendLevel = 0; // 0 to 15, told to the receivers
    int preProcess = 0;
    int cropMode = 0; // 1: the picture is squeezed to 16:9
};

struct VideoCodecParamQuery {
    uint64_t userId = 0;
    int width = 0;
    int height = 0;
    int frameRate = 0;
    int sendLevel = 0;
    int preProcess = 0;
    int cropOrNarrow = 0; // own user: the crop mode; another: 1 when no wider than 1.4 : 1
};

struct VideoRenderFormat {
    int width = 0;
    int height = 0;
    int colorFormat = 0;
    int bitCount = 0;
    float aspectRatio = 0; // of what there is to see; the size may be filled up to macroblocks

    static VideoRenderFormat Of(const VideoCaptureParam& picture) {
        return {picture.Width, picture.Height, picture.colorFormat, picture.bitCount,
                static_cast<float>(picture.Width) / static_cast<float>(picture.Height)};
    }
};

/// Travels beside a video packet.
enum VideoPacketType : uint8_t {
    VIDEO_KEY_FRAME = 4,
    VIDEO_DELTA_FRAME = 5,
    VIDEO_PARAMETER_SETS = 8
};

/// Takes raw pictures, on the camera's thread. The bytes are valid during the call.
class IVideoDataSink {
public:
    virtual ~IVideoDataSink() = default;
    virtual int OnVideoData(const VideoCaptureParam& format, std::span<const uint8_t> data) = 0;
};

/// Shows pictures. It is called on a decode thread or the camera's, and must never wait for the
/// main thread, which waits for it in UnbindRender. The bytes are valid during the call.
class IRenderer {
public:
    virtual ~IRenderer() = default;
    virtual int RenderFrame(const VideoRenderFormat& format, std::span<const uint8_t> data) = 0;
};
