#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/replay/flv/CFlvMultiReader.h"
#include "kit/replay/flv/FlvPackageMaker.h"
#include "kit/replay/index/CXmlReader.h"

/// Reads a record on disk as one stream: its media, sound that is kept apart and the items of its
/// index, in the order of their times.
class CLocalPlayback final : private CTimerWrapperSink {
public:
    struct Options {
        bool vod = false;         // for passing the record on: script data and votes too
        bool onlyGetData = false; // for reading it out: pages carry their files
        bool pageSource = true;
        bool chat = false;
    };

    explicit CLocalPlayback(CXmlReader& index) : index_(index) {}

    [[nodiscard]] int Init(const std::string& indexPath, const Options& options);
    /// Whether pages are handed out as the bytes of their files, or as paths.
    void SetReadPageFiles(bool read) { readPageFiles_ = read; }
    void Reset(bool aacWanted);
    int StreamCount() const { return audio_.file ? 2 : 1; }

    /// Nothing at the end of all streams.
    std::optional<MediaPackage> NextPackage();
    /// When something is seen or heard next, from that time on.
    uint32_t GetNextEventTime(uint32_t time);
    /// Before a skip, for the last package when it wasn't played: a short skip may go on from it.
    void PutBack(MediaPackage package);

    /// Gives the landing. The group takes what the decoder needs to get there; without one the
    /// stream goes on from the key frame before.
    uint32_t Skip(uint32_t position, PackageList* group);
    int GetNearKeyFrames(uint32_t position, uint32_t& before, uint32_t& after);

    /// The contents of pages come ahead of the pages.
    PackageList AllPageContents() const;
    PackageList TakePageContents(uint32_t until);
    PackageList GetPageAndAnnotations(uint32_t time) const;

private:
    struct Stream {
        std::unique_ptr<CFlvReader> file;
        uint64_t dataStart = 0;
        uint32_t timeOffset = 0;
        FlvPackageMaker maker;
        std::optional<MediaPackage> next;
        uint64_t nextPosition = 0;
        bool ended = false;

        int ReadHeader();
        void MoveTo(uint64_t position);
    };

    int OpenMedia();
    const MediaPackage* Peek(Stream& stream);
    Stream& EarlierStream();
    MediaPackage ItemPackage(const DataItem& item) const;
    void AppendPageContent(const DataItem& page, PackageList& packages) const;
    std::string DownloadedFile(const std::string& name) const;

    void OnTimer(CTimerWrapper*) override { BuildAVIndex(); }
    void BuildAVIndex();
    bool BuildAVCConfigures(const std::vector<VideoKey>& keys, uint64_t offset, uint32_t start);
    void LookAround(const std::function<void()>& work);
    PackageList SeekAV(uint32_t position);
    void MoveAudioTo(uint32_t time);
    std::optional<std::pair<uint32_t, uint64_t>> KeyFrameBefore(uint32_t time) const;
    std::optional<MediaPackage> ConfigurationAt(uint32_t time) const;

    CXmlReader& index_;
    Options options_;
    std::string folder_;
    bool readPageFiles_ = true;

    Stream main_;
    Stream audio_;
    CFlvMultiReader* parts_ = nullptr; // the main file, when it is several
    uint32_t mainTime_ = 0;            // of the newest package read from it
    const DataItem* item_ = nullptr;
    std::deque<MediaPackage> afterSkip_;
    bool direct_ = false; // nothing else is merged in before the next key frame
    std::deque<const DataItem*> pagesAhead_;

    std::map<uint32_t, uint64_t> keyFrames_; // positions, by time
    bool keyFramesKnown_ = false;            // otherwise they are noted as they are read
    std::map<uint32_t, std::string> configurations_;
    CTimerWrapper retryTimer_;
};
