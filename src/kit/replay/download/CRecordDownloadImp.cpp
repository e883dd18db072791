/*
 * Runs one download at a time and reports it to a sink from a timer. Downlod starts a
 * CRemotePlayback, and OnTimer asks it for its percentage and passes that on. The index is kept
 * under an unfinished name until everything is there and is then renamed, so a save file that
 * exists stands for a complete record. The sink may call back into this object, so the state is
 * checked again after such calls.
 */
#include "kit/replay/download/CRecordDownloadImp.h"

#include <cstdio>

#include "kit/base/files/Paths.h"
#include "kit/base/files/WholeFile.h"
#include "kit/base/http/CHttpUrl.h"
#include "kit/replay/download/CRemotePlayback.h"

CRecordDownloadImp::CRecordDownloadImp(bool pageSource, bool withChat)
    : pageSource_(pageSource), withChat_(withChat) {}

CRecordDownloadImp::~CRecordDownloadImp() = default;

int CRecordDownloadImp::Downlod(const std::string& url, const std::string& saveFile,
                                const std::string& recordId, IDownloadSink* sink) {
    if (m_bDownloading) return assertFailed("!m_bDownloading", RESULT_NOT_INITIALIZED);
    if (url.empty() || saveFile.empty() || recordId.empty())
        return assertFailed("strURL && strSaveFile && strDownloadID", RESULT_INVALID_ARGUMENT);
    logInfo("CRecordDownloadImp::Downlod,strSaveFile=", saveFile, ", strURL=", loggableUrl(url),
            " this=", this);
    if (folderOf(saveFile).empty()) {
        logWarn("CRecordDownloadImp::Downlod_i,wrong save file=", saveFile);
        if (sink) sink->OnStatus(recordId, IDownloadSink::Failed);
        return RESULT_FAILURE;
    }

    recordId_ = recordId;
    saveFile_ = saveFile;
    sink_ = sink;
    m_bDownloading = true;
    started_ = false;
    if (fileSize(saveFile) > 0) {
        logInfo("CRecordDownloadImp::Downlod_i,FILE HAVE DONWLOAD=", saveFile);
    } else {
        source_ = std::make_unique<CRemotePlayback>();
        // An unfinished index with content comes from an earlier run, which is then resumed.
        source_->Init({url, UnfinishedIndex(), folderOf(saveFile), fileSize(UnfinishedIndex()) > 0,
                       pageSource_, withChat_ ? recordId : ""});
    }
    // A record that is already complete is also reported by the timer, not from inside this call.
    return timer_.Schedule(this, 5s);
}

int CRecordDownloadImp::Stop() {
    logInfo("CRecordDownloadImp::Stop,m_bDownloading=", m_bDownloading, " this=", this);
    // Lets OnDownloadProgress notice that a sink stopped the download, or even started another,
    // while it was being called.
    ++run_;
    m_bDownloading = false;
    timer_.Cancel();
    source_.reset();
    sink_ = nullptr;
    return RESULT_OK;
}

void CRecordDownloadImp::OnTimer(CTimerWrapper*) {
    // The sink may release the last outside reference during a callback. This one keeps the object
    // alive until the method ends.
    const CSmartPointerT self(this);
    int percent = source_ ? source_->DownloadPercent() : 100;
    // Without a source the save file exists already, so there is nothing to rename. A failed
    // rename is reported as a failed download.
    if (percent == 100 && source_ && std::rename(UnfinishedIndex().c_str(), saveFile_.c_str()) != 0)
        percent = CRemotePlayback::failedPercent;
    if (sink_) OnDownloadProgress(percent);
    else if (percent >= 100) Stop();
}

void CRecordDownloadImp::OnDownloadProgress(int percent) {
    // Copies, because Stop clears sink_ and a new download overwrites recordId_ while both are
    // still needed here.
    IDownloadSink* const sink = sink_;
    const std::string id = recordId_;
    if (percent == CRemotePlayback::failedPercent) return sink->OnStatus(id, IDownloadSink::Failed);

    const unsigned run = run_;
    if (percent > 0 && !started_) {
        started_ = true;
        sink->OnStatus(id, IDownloadSink::Started);
    }
    if (run == run_) sink->OnProcess(id, percent);
    if (run != run_ || percent < 100) return;
    // Stops first, so that the sink can start the next download from within its Finished callback.
    Stop();
    sink->OnStatus(id, IDownloadSink::Finished);
}
