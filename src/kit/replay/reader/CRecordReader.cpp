/*
 * Runs the state, the timer and the calls to the sink that concrete readers build on. A timer tick
 * first turns the clock and then calls OnTick, where a reader hands out packages with Deliver.
 * Since the sink may stop, move or leave the reader in the middle of a call, moves_ counts stops
 * and seeks, and Deliver compares it before and after.
 */
#include "kit/replay/reader/CRecordReader.h"

#include <map>

int CRecordReader::Pause(bool pause) {
    logInfo("CRecordReader::Pause, bPause=", pause, ", m_ps=", m_ps);
    // Pausing needs Playing and going on needs Paused, so a second pause in a row is refused.
    if (m_ps != (pause ? Playing : Paused)) return RESULT_NOT_INITIALIZED;
    if (pause) {
        m_ps = Paused;
        playTimer_.Cancel();
    } else {
        StartTicks();
    }
    return RESULT_OK;
}

int CRecordReader::Stop() {
    // Counted before the state is checked, so that a Deliver under way notices the stop in any
    // state.
    ++moves_;
    playTimer_.Cancel();
    if (m_ps != Playing && m_ps != Paused) return RESULT_NOT_INITIALIZED;
    m_ps = PS_INIT;
    return RESULT_OK;
}

int CRecordReader::Speed(float factor) {
    clock_.SetSpeed(factor);
    return RESULT_OK;
}

std::span<const CDocumentPageInfo> CRecordReader::GetPageTimestampIndex() {
    // Built at the first call and kept, as the returned span points into it.
    if (pageIndex_) return *pageIndex_;
    auto& entries = pageIndex_.emplace();
    std::map<uint32_t, DocumentRecord> documents;
    for (auto& document : index_.BuildDocuments())
        documents.emplace(document.id, std::move(document));
    for (const DataItem* page : index_.GetPageList(0)) {
        const DocumentRecord& document = documents.at(page->documentId);
        const std::string& title = document.pages.at(page->id)->Page().title;
        entries.push_back({document.name, document.type, document.id, {{page->start, title}}});
    }
    return entries;
}

void CRecordReader::OnTimer(CTimerWrapper*) {
    // Keeps the reader alive to the end of the tick, even if the sink releases it.
    const CSmartPointerT self(this);
    clock_.Turn();
    OnTick();
}

void CRecordReader::StartTicks() {
    m_ps = Playing;
    // Without this the first turn after a pause would count the pause as time passed.
    clock_.Rest();
    playTimer_.Schedule(this, tickInterval_);
}

bool CRecordReader::BeginSeek() {
    if (m_ps == Paused) Pause(false);
    ++moves_;
    return m_ps == Playing;
}

RecordInfo CRecordReader::InfoOfIndex() const {
    const RecordHeader& header = index_.Header();
    return {.streamCount = 1,
            .haveVideo = index_.HasVideo(),
            .width = static_cast<uint16_t>(header.videoWidth),
            .height = static_cast<uint16_t>(header.videoHeight),
            .duration = header.duration,
            .audioCodec = header.audioCodec};
}

void CRecordReader::ReportInit(int result, const RecordInfo& record) {
    if (m_pSink) m_pSink->OnInit(result, record);
}

bool CRecordReader::Deliver(PackageList packages) {
    const unsigned moves = moves_;
    if (m_pSink) m_pSink->OnPackage(std::move(packages));
    // m_pSink is read again because Abandon may have cleared it during the call.
    return m_pSink && moves == moves_;
}

void CRecordReader::ReportEnd(uint32_t played) {
    playTimer_.Cancel();
    if (m_pSink) m_pSink->OnStop(played);
}
