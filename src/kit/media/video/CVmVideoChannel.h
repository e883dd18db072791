#pragma once

#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "kit/base/codec/IColorSpaceZoom.h"
#include "kit/base/core/TimeValue.h"
#include "kit/media/CFrameCounter.h"
#include "kit/media/video/CDecoratorRender.h"

class CDataPackage;
class CRTPPacket;
class CVmVideoCodec;

/// What a sender's last parameter sets said.
struct VideoChannelInfo {
    int sendLevel = 0;
    int frameRate = 25;
    VideoRenderFormat format{0, 0, ColorFormat::Yuyv, 16, 1.777777f};
};

/// The picture of one other user: packets come in on the main thread, and one decode thread takes
/// them out, at the pace of their time stamps.
class CVmVideoChannel {
public:
    CVmVideoChannel(uint64_t userId, IRenderer* renderer);
    ~CVmVideoChannel();

    void PushPacket(uint8_t type, const CDataPackage& package);
    VideoChannelInfo GetInfo() const;
    /// The renderer isn't called any more when this returns.
    void Unbind() { renderer_.SetRenderer(nullptr); }

    /// Takes at most one packet. Answers whether more are waiting.
    bool OnDecode();

private:
    struct Packet {
        uint8_t type;
        std::vector<uint8_t> bytes;
    };
    enum class Turn { Early, DecodeOnly, Show };

    void MakeRoomFor(uint8_t type);
    std::optional<Packet> TakePacket(Turn& turn);
    Turn CheckPlayTime(bool isKey, uint32_t timestamp);
    void StartDecoder(const Packet& packet);
    void DecodeFrame(const CRTPPacket& packet, bool isKey, bool show);

    const uint64_t userId_;
    CDecoratorRender renderer_;
    CFrameCounter counter_;

    mutable std::mutex lock_;
    std::deque<Packet> queue_;
    VideoChannelInfo info_;
    uint32_t newestTimestamp_ = 0;
    uint32_t keyFrames_ = 0; // since the last parameter sets

    // The decode thread's own.
    std::unique_ptr<CVmVideoCodec> decoder_;
    uint16_t lastSequence_ = 0;
    uint32_t playedTimestamp_ = 0;
    CTimeValueWrapper playedAt_{};
};
