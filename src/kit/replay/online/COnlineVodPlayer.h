#pragma once

#include <memory>

#include "kit/replay/flv/FlvPackageMaker.h"
#include "kit/replay/online/CStreamingReader.h"

/// Plays the FLV files of a record while it downloads them, one after the other.
class COnlineVodPlayer final : public CStreamingReader {
public:
    static CSmartPointerT<IDFlvReader> Create(IDFlvReaderSink* sink, OnlineRecord record);

    int Start(uint32_t gatherSeconds, bool audioIsAac, bool deliverEverything) override;
    int Skip(uint32_t position, uint32_t& landing) override;
    /// The frames up to the position go to the sink, as soon as they are there.
    int SkipByGetGroupVideo(uint32_t position, uint32_t& landing, PackageList&) override {
        return Skip(position, landing);
    }

private:
    using CStreamingReader::CStreamingReader;

    int OnOpeningFile(const std::string& path) override;
    void OnMediaFile(const std::string& path) override;
    void AddVideo(size_t segment, FrameGroup& group) override;

    void OnTimer(CTimerWrapper* timer) override;
    void OnTick() override;
    void Play(size_t segment);
    void OpenSegment();
    int OpenFile(size_t segment, CFlvReader& reader) const;
    bool ReadPackage();
    bool SeekAV(PackageList& packages);

    int redirects_ = 0;
    std::unique_ptr<CFlvReader> m_reader; // none while the current segment is waited for
    FlvPackageMaker maker_;
    std::optional<MediaPackage> pending_; // read, and not yet due
    std::optional<uint32_t> seekTarget_;
    FrameGroup passed_;
    CTimerWrapper openTimer_;
    CTimerWrapper endTimer_;
};
