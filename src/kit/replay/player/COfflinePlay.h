#pragma once

#include <map>

#include "kit/replay/codec/CFlvToH264.h"
#include "kit/replay/net/Loader.h"
#include "kit/replay/player/TempoChanger.h"
#include "kit/replay/player/VideoPipeline.h"
#include "kit/replay/reader/IDFlvReader.h"

/// As SetOfflinePlayEnv takes them.
struct PlayEnvironment {
    int videoRawType = 0;
    int audioOutputType = 0;
    bool pageSource = false;
};

/// Chooses the reader for a record, and turns its packages into sound, pictures and pages.
///
/// The sink may do anything from inside its calls. Each function that calls it holds a reference to
/// the player, and goes on only while the run that it began in lasts: every play, stop and seek
/// ends a run.
class COfflinePlay final : public CReferenceControlT<>,
                           public IOfflinePlayer,
                           private IDFlvReaderSink,
                           private ILoaderSink {
public:
    COfflinePlay(const std::string& cacheFolder, const PlayEnvironment& environment, bool withChat);
    ~COfflinePlay() override;

    int Play(const std::string& fileName, IOfflinePlayerSink* sink, bool playFlag,
             const std::string& recordId, const std::string& id) override;
    int Pause() override { return SetPaused(true); }
    int Resume() override { return SetPaused(false); }
    int Stop() override;
    int Seek1(uint32_t position) override;
    int SpeedPlay(int index) override;
    int CloseVideo(bool bClose) override;
    void HoldLoading(bool hold) override;

private:
    int PlayFromService(const std::string& url);
    int PlayFromDisk(const std::string& path);
    void OnFile(Fetched what, const std::string& path, Loader& loader) override;
    void OpenRecord(const std::string& index);
    int SetPaused(bool paused);
    void ReportFailure(int result, const RecordInfo& record = {});
    void EndPlay();
    void MoveTo(uint32_t position);

    void OnInit(int result, const RecordInfo& record) override;
    void OnPackage(PackageList packages) override;
    void OnStop(uint32_t played) override;

    /// False when the run has ended meanwhile.
    bool OnPackage_i(PackageList packages, bool show);
    void HandleAudio(const MediaPackage& package);
    bool WasHeard(uint32_t timestamp);
    void HandleVideo(MediaPackage package, bool show);
    void HandleRawVideo(CFlvToH264::Mode mode, const std::string& data);
    void ShowPicture();
    void ClearPicture();
    void HandleData(MediaPackage package);
    void ShowPage(MediaPackage package);
    void HandleAction(const std::string& text);
    std::string WriteAnimationFile(const std::string& xml);
    void RemoveAnimationFiles();

    const std::string m_strCachePath;
    const PlayEnvironment environment_;
    const SoundFormat soundFormat_;
    const bool withChat_;

    IOfflinePlayerSink* sink_ = nullptr;
    unsigned run_ = 0;
    std::string lastFileName_;
    std::string m_strFileURL; // empty for a record on disk
    std::string recordId_;
    bool playFlag_ = true;
    bool pageSource_ = false;
    Loader indexLoader_{*this};
    CSmartPointerT<IDFlvReader> m_flv_reader;
    bool startsPaused_ = false;
    bool holdsLoading_ = false;
    bool buffering_ = false;
    uint32_t lastSeek_ = 0;
    uint32_t position_ = 0; // of the newest media, or of the seek
    uint32_t heard_ = 0;    // the same of sound alone
    bool repeats_ = false;  // the sound that comes was heard before

    // Shared with a call under way, whose sink still reads their bytes.
    std::shared_ptr<IVmxAudioDecoder> audioDecoder_;
    std::shared_ptr<TempoChanger> tempo_; // none at the normal speed
    float speed_ = 1;

    VideoPipeline video_;
    VideoPipeline::Picture spare_;
    bool lacksPicture_ = false; // where a seek has led to, unless one comes with the sound
    CFlvToH264 startCodes_;
    bool m_bNoVideo = false;
    PackageList frameCache_; // since the last key frame, while the video is closed

    std::map<std::pair<uint32_t, uint32_t>, std::string>
        pageTable_; // the files of a record on disk
    uint32_t m_dwLastDocID = 0;
    bool lacksPage_ = false; // the newest page has no file, so nothing is drawn on it
    std::string animationFolder_;
    unsigned animationCount_ = 0;
};
