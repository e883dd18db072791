/*
 * Starts, steers and ends the playing of one record at a time. Play takes a file on disk straight
 * to its reader; for an address it first fetches the index, and OpenRecord then picks the reader
 * by what the index says. The reader answers with OnInit, which sets up the sound decoder and
 * starts it, and its packages come through OnPackage. EndPlay goes back to the idle state, before
 * a new play, after a failed start and on Stop. run_ changes whenever earlier work must not go on.
 */
#include "kit/replay/player/COfflinePlay.h"

#include <cassert>
#include <filesystem>

#include "kit/base/core/TextUtil.h"
#include "kit/base/files/DirectoryTree.h"
#include "kit/base/files/Paths.h"
#include "kit/base/files/WholeFile.h"
#include "kit/base/http/CHttpUrl.h"
#include "kit/base/thread/MainThread.h"
#include "kit/replay/RecordPaths.h"
#include "kit/replay/local/CDFlvReaderImp.h"
#include "kit/replay/online/CHlsPlayer.h"
#include "kit/replay/online/COnlineVodPlayer.h"

namespace {

SoundFormat soundFormatOf(int outputType) {
    constexpr int rates[] = {16000, 32000, 44000, 48000};
    // Types 0 to 3 and 4 to 7 share the four rates and differ in the second value: 5 gives
    // rates[1] and 2, so 32000 and 2. Any other type gets the default format.
    if (outputType < 0 || outputType > 7) return {};
    return {rates[outputType % 4], outputType < 4 ? 1 : 2};
}

bool isAddress(const std::string& name) {
    return name.find("http://") != name.npos || name.find("https://") != name.npos;
}

bool hasPagePictures(const std::string& folder) {
    std::error_code error;
    // A folder that is missing or can't be read turns the iterator into the end, which counts as
    // no pictures.
    for (std::filesystem::directory_iterator entry(folder + "hls", error), end; entry != end;
         entry.increment(error))
        if (entry->path().filename().string().find(".png") != std::string::npos) return true;
    return false;
}

/// The play lists of older records can't be relied on.
bool playsAsHls(const std::string& index) {
    const auto value = [&](std::string_view name) { return xmlAttribute(index, name); };
    // The start time is compared as text: "2014-12-31" falls below the limit at its fourth digit,
    // "2016-3-5" lies above it. An empty one is below as well, so such a record plays as FLV.
    return !value("hls").empty() && !value("hlsaudioonly").empty() &&
           value("starttime") > "2015-1-1" && value("continue") != "false";
}

} // namespace

COfflinePlay::COfflinePlay(const std::string& cacheFolder, const PlayEnvironment& environment,
                           bool withChat)
    : m_strCachePath(cacheFolder.empty() ? "" : withSlash(cacheFolder)),
      environment_(environment),
      soundFormat_(soundFormatOf(environment.audioOutputType)),
      withChat_(withChat),
      video_(environment.videoRawType, [this] { ShowPicture(); }) {
    logInfo("COfflinePlay::COfflinePlay,nVideoRawType=", environment.videoRawType,
            ",nAudioType=", environment.audioOutputType, ",bWithChat=", withChat);
    // The player takes the cache folder for its own and empties it, so nothing that has to last
    // may be kept there.
    if (!m_strCachePath.empty()) RemoveDirectoryTree(m_strCachePath, false);
}

COfflinePlay::~COfflinePlay() { EndPlay(); }

int COfflinePlay::Play(const std::string& fileName, IOfflinePlayerSink* sink, bool playFlag,
                       const std::string& recordId, const std::string& id) {
    if (fileName.empty() || !sink)
        return assertFailed("!strFileName.empty() && pSink", RESULT_INVALID_ARGUMENT);
    // A second call for the record that plays changes nothing, not even the sink. EndPlay and
    // OnStop clear the name, after which it can be played again.
    if (fileName == lastFileName_) return RESULT_OK;
    logInfo("COfflinePlay::Play,strFileName=", loggableUrl(fileName), ",strRecordID=", recordId,
            ",strID=", id);

    const CSmartPointerT self(this);
    const std::string name = fileName; // the caller's may not outlive a call of the sink
    // Has to come before the assignments, since it clears the sink and the name.
    EndPlay();
    lastFileName_ = name;
    sink_ = sink;
    playFlag_ = playFlag;
    pageSource_ = environment_.pageSource;
    recordId_ = withChat_ ? recordId : "";
    const int result = isAddress(name) ? PlayFromService(name) : PlayFromDisk(name);
    if (result != RESULT_OK) EndPlay();
    return result;
}

int COfflinePlay::PlayFromService(const std::string& url) {
    if (m_strCachePath.empty()) return assertFailed("!m_strCachePath.empty()", RESULT_FAILURE);
    // The files of all records have the same names.
    RemoveDirectoryTree(m_strCachePath, false);
    // "record.xml?a=1" is asked for, and stored, as "record.xml". The address also marks the
    // record as one from the service: ShowPage takes an empty one for a record on disk.
    m_strFileURL = url.substr(0, url.find('?'));
    const std::string index = recordFile(m_strCachePath, nameOf(m_strFileURL));
    if (index.empty()) return RESULT_FAILURE;
    indexLoader_.Forget(index);
    indexLoader_.Want({{m_strFileURL, index}});
    return RESULT_OK;
}

void COfflinePlay::HoldLoading(bool hold) {
    if (hold == holdsLoading_) return;
    holdsLoading_ = hold;
    indexLoader_.Hold(hold);
    if (m_flv_reader) m_flv_reader->HoldLoading(hold);
}

int COfflinePlay::PlayFromDisk(const std::string& path) {
    // Holds for this record alone; Play sets the value from the environment again.
    if (hasPagePictures(folderOf(path))) pageSource_ = false;
    m_flv_reader = CDFlvReaderImp::Create(
        this, {.file = path, .tempPath = m_strCachePath, .pageSource = pageSource_});
    return m_flv_reader ? m_flv_reader->Init(0, false, true) : RESULT_FAILURE;
}

void COfflinePlay::OnFile(Fetched what, const std::string& path, Loader&) {
    const CSmartPointerT self(this);
    if (isLost(what)) return ReportFailure(RESULT_INDEX_NOT_FETCHED);
    if (what == Fetched::NoRoom) return ReportFailure(RESULT_INDEX_NOT_READ);
    if (what == Fetched::Whole) OpenRecord(readWholeFile(path).value_or(""));
}

void COfflinePlay::OpenRecord(const std::string& index) {
    const bool hls = playsAsHls(index);
    // COnlineVodPlayer derives the same cache path from this address, so its Init finds the index
    // that OnFile has just read and doesn't fetch it twice.
    const OnlineRecord record{m_strFileURL, m_strCachePath, recordId_};
    m_flv_reader = hls ? CHlsPlayer::Create(this, record) : COnlineVodPlayer::Create(this, record);
    logInfo("COfflinePlay::ParseRecordXml success use ", hls ? "hls" : "flv");
    m_flv_reader->Init(0, playFlag_, pageSource_); // it reports its failures itself
}

void COfflinePlay::ReportFailure(int result, const RecordInfo& record) {
    // EndPlay clears sink_, so the pointer is kept aside. The sink is told last and may start
    // another play from inside the call.
    IOfflinePlayerSink* const sink = sink_;
    EndPlay();
    sink->OnInit(result, record.haveVideo, record.duration, {}, true);
}

void COfflinePlay::EndPlay() {
    assert(isMainThread());
    // Loops further up the call stack compare run_ and stop when it differs.
    ++run_;
    sink_ = nullptr;
    lastFileName_.clear();
    m_strFileURL.clear();
    indexLoader_.Want({});
    // The member is empty before the reader is told to stop, so a call that comes back from there
    // finds none; the local reference lasts until both calls are done.
    if (const auto reader = std::exchange(m_flv_reader, nullptr)) {
        reader->Abandon();
        reader->Stop();
    }
    // A pause belongs to one record. m_bNoVideo and holdsLoading_ are left alone and carry over to
    // the next.
    startsPaused_ = buffering_ = false;
    MoveTo(0);
    m_dwLastDocID = 0;
    lacksPage_ = false;
    audioDecoder_.reset();
    tempo_.reset();
    speed_ = 1;
    video_.Reset();
    frameCache_.clear();
    pageTable_.clear();
    RemoveAnimationFiles();
}

void COfflinePlay::OnInit(int result, const RecordInfo& record) {
    const CSmartPointerT self(this);
    logInfo("COfflinePlay::OnInit0,dwTotalTimeStamp=", record.duration, ",rv=", result);
    const bool aac = record.audioCodec == FLV_AUDIO_AAC;
    if (result == RESULT_OK && !aac && record.audioCodec != FLV_AUDIO_SPEEX)
        result = RESULT_FAILURE;
    if (result != RESULT_OK) return ReportFailure(result, record);

    // HandleAudio uses the decoder without a check, so it must exist before Start lets packages
    // come.
    audioDecoder_ = CreateAudioDecoder(aac ? AudioCodec::Aac : AudioCodec::Speex, soundFormat_);
    MoveTo(0); // whatever seek the reader has refused before
    m_flv_reader->Start(0, aac, false);
    // A pause asked for while the index was being fetched had no reader to go to; it takes effect
    // here.
    if (startsPaused_) m_flv_reader->Pause(true);
    sink_->OnInit(RESULT_OK, record.haveVideo, record.duration,
                  m_flv_reader->GetPageTimestampIndex(), pageSource_);
}

void COfflinePlay::OnPackage(PackageList packages) {
    const CSmartPointerT self(this);
    OnPackage_i(std::move(packages), true);
}

void COfflinePlay::OnStop(uint32_t played) {
    const CSmartPointerT self(this);
    logInfo("COfflinePlay::OnStop,dwTotalPlayedTimestamp=", played);
    ++run_;
    // Unlike EndPlay, this keeps the reader and the sink, so Seek1 still has a reader to turn to,
    // while the empty name lets Play start the same record afresh.
    lastFileName_.clear();
    m_flv_reader->Stop();
    video_.DropPictures();
    sink_->OnStop();
}

int COfflinePlay::SetPaused(bool paused) {
    assert(isMainThread());
    if (!sink_) return assertFailed("m_flv_reader", RESULT_FAILURE);
    startsPaused_ = paused;
    return m_flv_reader ? m_flv_reader->Pause(paused) : RESULT_OK;
}

int COfflinePlay::Stop() {
    // Taken before EndPlay drops the reader. While the index is being fetched the answer is
    // RESULT_FAILURE, though the play ends all the same.
    const int result = m_flv_reader ? RESULT_OK : RESULT_FAILURE;
    EndPlay();
    return result;
}

int COfflinePlay::Seek1(uint32_t position) {
    assert(isMainThread());
    if (!m_flv_reader) return assertFailed("m_flv_reader", RESULT_FAILURE);
    logInfo("COfflinePlay::Seek1,dwTimeStamp=", position);
    const CSmartPointerT self(this);
    const auto reader = m_flv_reader;
    const unsigned run = ++run_;
    // The reader may hand out frames from inside the skip, so old pictures, sound and times have
    // to be gone before it.
    video_.DropPictures();
    if (tempo_) tempo_->Clear();
    MoveTo(position);

    uint32_t landing = 0;
    PackageList group;
    if (const int result = reader->SkipByGetGroupVideo(position, landing, group);
        result != RESULT_OK) {
        logInfo("COfflinePlay::Seek1,rv=", result);
        return result;
    }
    if (run != run_) return RESULT_OK;
    // Left at 90000 after landing at 60000, heard_ would make the sound that follows count as
    // heard.
    if (landing != position) MoveTo(landing); // behind the end
    // False keeps sound and data back; the frames are still decoded, up to the picture of the
    // moment.
    if (!OnPackage_i(std::move(group), false)) return RESULT_OK;
    sink_->OnSeek(landing);
    if (run != run_) return RESULT_OK;

    PackageList page;
    reader->GetPageAndAnnotations(position, page);
    OnPackage_i(std::move(page), true);
    return RESULT_OK;
}

void COfflinePlay::MoveTo(uint32_t position) {
    // After a seek from 50000 to 10000, an old heard_ would make WasHeard drop the sound until
    // 50000 is reached again.
    lastSeek_ = position_ = heard_ = position;
    repeats_ = lacksPicture_ = false;
}

int COfflinePlay::SpeedPlay(int index) {
    constexpr float factors[] = {1, 1.25, 1.5, 1.75, 2, 2.5, 3, 3.5, 4};
    if (!m_flv_reader) return assertFailed("m_flv_reader", RESULT_FAILURE);
    if (index < 0 || index >= std::ssize(factors)) {
        logError("COfflinePlay::SpeedPlay error speed:", index);
        return RESULT_FAILURE;
    }
    if (index != 0 && !TempoChanger::IsAvailable()) return RESULT_FAILURE;
    logInfo("COfflinePlay::SpeedPlay speed:", index, " value:", factors[index]);
    // Both values come from the same table, so comparing the floats for equality is exact.
    if (speed_ == factors[index]) return RESULT_OK;
    speed_ = factors[index];
    tempo_ = index == 0 ? nullptr : std::make_shared<TempoChanger>(soundFormat_, speed_);
    return m_flv_reader->Speed(speed_);
}
