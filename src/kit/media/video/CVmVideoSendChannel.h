#pragma once

#include <atomic>
#include <deque>
#include <optional>

#include "kit/base/core/CDataPackage.h"
#include "kit/base/thread/CTimerWrapper.h"
#include "kit/media/CFrameCounter.h"
#include "kit/media/CVMLnxThreadTaskImpl.h"
#include "kit/media/VideoRecords.h"

class CVmVideoCodec;

class IVmSendChannelSink {
public:
    virtual ~IVmSendChannelSink() = default;
    /// Anything but 0 has the packet offered again later.
    virtual int OnSendData(uint8_t type, CDataPackage& package) = 0;
};

/// The own picture on its way out. The camera's thread leaves the newest picture here, an encode
/// thread makes packets of it, and the main thread hands them on. While the network takes none,
/// pictures are dropped before they cost anything.
class CVmVideoSendChannel final : public IVideoDataSink,
                                  private CVmAVThreadSink,
                                  private CTimerWrapperSink {
public:
    explicit CVmVideoSendChannel(IVmSendChannelSink& sink);
    ~CVmVideoSendChannel() override;

    /// While it runs this changes only the rate that receivers are told.
    void StartSend(int frameRate);
    void StopSend();
    void ForceKeyFrame(bool withParameterSets);

    void SetSrcId(uint32_t sourceId) { sourceId_ = sourceId; }
    void SetSendLevel(int level) { sendLevel_ = level; }
    int GetSendLevel() const { return sendLevel_; }

    int OnVideoData(const VideoCaptureParam& format, std::span<const uint8_t> data) override;

private:
    struct CVideoFrame {
        VideoCaptureParam format;
        std::vector<uint8_t> bytes;
    };
    struct Packet {
        uint8_t type;
        CDataPackage package;
    };

    bool OnThreadRun(int taskIndex, CTimeValueWrapper& wait) override;
    bool TakeFrame(CTimeValueWrapper& wait);
    void DropStalePackets();
    bool PrepareCodec();
    void EncodeBlock_t();
    void SendParameterSets();
    void SendVideoData(uint8_t type, std::span<const uint8_t> frame);
    void Enqueue(uint8_t type, CDataPackage package);

    void OnTimer(CTimerWrapper* timer) override;
    std::optional<Packet> Offer();

    IVmSendChannelSink& sink_;
    CTimerWrapper timer_;
    CFrameCounter sent_;
    std::shared_ptr<void> run_; // ends with a stop, which the sink may ask for while it is called

    std::atomic<uint32_t> sourceId_{0};
    std::atomic<int> sendLevel_{0};
    std::atomic<int> frameRate_{25};
    std::atomic<bool> setsSent_{false};
    std::atomic<bool> forceKey_{false};

    std::mutex lock_;
    std::unique_ptr<CVMLnxThreadTaskImpl> task_;
    CVideoFrame pending_;
    bool hasPending_ = false;
    std::deque<Packet> queue_;
    bool offered_ = false; // the first of the queue is what the sink was shown last

    // The encode thread's own while it runs.
    CVideoFrame work_;
    std::unique_ptr<CVmVideoCodec> codec_;
    int codecWidth_ = 0;
    int codecHeight_ = 0;
    uint16_t sequence_ = 0;
    CTimeValueWrapper lastRun_{};
    CTimeValueWrapper lastKey_{};
    CFrameCounter encoded_;
};
