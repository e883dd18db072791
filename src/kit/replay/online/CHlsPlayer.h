#pragma once

#include <deque>

#include "kit/replay/online/CStreamingReader.h"
#include "kit/replay/ts/TsSegment.h"

/// Plays the play list of a record, and downloads its segments a few ahead.
class CHlsPlayer final : public CStreamingReader {
public:
    static CSmartPointerT<IDFlvReader> Create(IDFlvReaderSink* sink, OnlineRecord record);

    /// Takes the position to begin at in place of the seconds to gather.
    int Start(uint32_t position, bool audioIsAac, bool deliverEverything) override;
    int Skip(uint32_t position, uint32_t& landing) override;
    int SkipByGetGroupVideo(uint32_t position, uint32_t& landing, PackageList& group) override;

private:
    using CStreamingReader::CStreamingReader;

    int OnOpeningFile(const std::string& path) override;
    int ParseRecordXml();
    void Opened(std::string_view playList);
    size_t FirstNeeded() const override;
    void AddVideo(size_t segment, FrameGroup& group) override;

    void OnTick() override;
    bool Play();
    PackageList ReadSegment(size_t segment, CTs2FlvH264& converter) const;
    void TakeSegment(size_t segment);
    bool SeekAV(PackageList& group);

    std::optional<uint32_t> seekTime_;
    CTs2FlvH264 converter_;
    std::deque<MediaPackage> m_tags;
    bool waiting_ = false; // the sink knows that data is waited for
};
