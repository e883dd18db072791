#pragma once

#include <span>

#include "kit/base/core/CReferenceControlT.h"
#include "kit/base/core/ResultCodes.h"
#include "kit/replay/interface/IOfflinePlayer.h"
#include "kit/replay/reader/MediaPackage.h"

// The numbers that FLV and the record index have for the codecs of sound.
inline constexpr int FLV_AUDIO_AAC = 10;
inline constexpr int FLV_AUDIO_SPEEX = 11;

/// What a reader knows once its record is open.
struct RecordInfo {
    int streamCount = 0;
    bool haveVideo = false;
    uint16_t width = 0;
    uint16_t height = 0;
    uint32_t duration = 0;
    int audioCodec = 0;
};

/// Every call may stop, move or release the reader.
class IDFlvReaderSink {
public:
    virtual ~IDFlvReaderSink() = default;
    virtual void OnInit(int result, const RecordInfo& record) = 0;
    /// Empty while the reader waits for data.
    virtual void OnPackage(PackageList packages) = 0;
    virtual void OnStop(uint32_t played) = 0;
};

/// Hands out the packages of one record when their time has come, on the main thread.
class IDFlvReader : public IReferenceControl {
public:
    /// The sink's OnInit says how opening went. With the play flag pages are read into memory.
    virtual int Init(uint32_t position, bool playFlag, bool pageSource) = 0;
    virtual int Start(uint32_t gatherSeconds, bool audioIsAac, bool deliverEverything) = 0;
    virtual int Pause(bool pause) = 0;
    virtual int Stop() = 0;
    virtual int Speed(float factor) = 0;

    virtual int Skip(uint32_t position, uint32_t& landing) = 0;
    /// Skips, and gives what the decoder needs to get from the key frame before to the position.
    virtual int SkipByGetGroupVideo(uint32_t position, uint32_t& landing, PackageList& group) = 0;

    /// The entries belong to the reader.
    virtual std::span<const CDocumentPageInfo> GetPageTimestampIndex() = 0;

    /// While held, nothing is brought from the service. What is here goes on playing.
    virtual void HoldLoading(bool /*hold*/) {}

    // For records on disk only.
    virtual int GetNearKeyFrames(uint32_t /*position*/, uint32_t& /*before*/, uint32_t& /*after*/) {
        return RESULT_NOT_SUPPORTED;
    }
    virtual int GetDocumentXml(std::string& /*text*/, bool /*bare*/) {
        return RESULT_NOT_SUPPORTED;
    }
    /// The page that is shown at the position, and what was drawn on it until then.
    virtual int GetPageAndAnnotations(uint32_t /*position*/, PackageList&) {
        return RESULT_NOT_SUPPORTED;
    }

    /// The sink hears nothing any more, not even from a call that is under way.
    virtual void Abandon() = 0;
};
