#pragma once

#include "kit/replay/online/CStreamingReader.h"
#include "kit/replay/ts/TsSegment.h"

/// Plays the play list of a record, and downloads its segments a few ahead.
class CHlsPlayer final : public CStreamingReader, private IHttpRequestSink {
public:
    static CSmartPointerT<IDFlvReader> Create(IDFlvReaderSink* sink, OnlineRecord record);

    int Init(uint32_t position, bool playFlag, bool pageSource) override;
    /// Takes the position to begin at in place of the seconds to gather.
    int Start(uint32_t position, bool audioIsAac, bool deliverEverything) override;
    int Skip(uint32_t position, uint32_t& landing) override;
    int SkipByGetGroupVideo(uint32_t position, uint32_t& landing, PackageList& group) override;

private:
    enum class Step { Index, PlayList, AudioPlayList, Segments };

    using CStreamingReader::CStreamingReader;

    int Request(const std::string& url);
    void OnRequestEnd(int result, IHttpRequest* request, CDataPackage& data) override;
    int TakeOpeningFile(const std::string& body);
    int ParseRecordXml();
    void Opened();

    bool FetchFile(const std::string& name) override;
    void FetchMedia() override;
    void DropRequests() override;
    bool IsHere(size_t segment) const;
    void DownloadFrom(size_t first);

    void OnTick() override;
    bool Play();
    bool TakeSegment(size_t segment);
    bool SeekAV(PackageList& group);

    bool pageSource_ = false;
    Step step_ = Step::Index;
    std::string hlsBaseUrl_;
    std::vector<TsSegment> segments_;

    CSmartPointerT<IHttpRequest> mainRequest_;
    CSmartPointerT<IHttpRequest> dataRequest_;
    std::string dataFile_;
    std::optional<size_t> downloading_;
    size_t windowStart_ = 0;
    std::set<size_t> fetched_;
    std::set<size_t> fetchedAgain_; // or not to be had

    size_t m_dwCurIndex = 0; // the next segment to be taken
    std::optional<uint32_t> seekTime_;
    CTs2FlvH264 converter_;
    std::deque<MediaPackage> m_tags;
    bool waiting_ = false; // the sink knows that data is waited for
};
