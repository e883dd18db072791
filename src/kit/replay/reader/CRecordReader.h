#pragma once

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/replay/index/CXmlReader.h"
#include "kit/replay/reader/IDFlvReader.h"
#include "kit/replay/reader/PlayClock.h"

/// What all readers share: the index, the clock and the tick that asks it, and the way to the sink.
///
/// Each function that is called from outside holds a reference to the reader before it calls the
/// sink, and calls the sink last.
class CRecordReader : public CReferenceControlT<IDFlvReader>, protected CTimerWrapperSink {
public:
    int Pause(bool pause) override;
    int Stop() override;
    int Speed(float factor) override;
    std::span<const CDocumentPageInfo> GetPageTimestampIndex() override;
    void Abandon() override { m_pSink = nullptr; }

protected:
    enum State { PS_NONE, PS_INIT, Playing, Paused };

    explicit CRecordReader(IDFlvReaderSink* sink) : m_pSink(sink) {}

    virtual void OnTick() = 0;
    void OnTimer(CTimerWrapper* timer) override;
    void StartTicks();
    /// Ends a pause. False when the reader is not started.
    bool BeginSeek();

    RecordInfo InfoOfIndex() const;
    void ReportInit(int result, const RecordInfo& record = {});
    /// False when the sink has stopped, moved or left the reader meanwhile.
    bool Deliver(PackageList packages);
    void ReportEnd(uint32_t played);

    CXmlReader index_;
    State m_ps = PS_NONE;
    PlayClock clock_;
    std::chrono::milliseconds tickInterval_ = 50ms;

private:
    IDFlvReaderSink* m_pSink;
    CTimerWrapper playTimer_;
    std::optional<std::vector<CDocumentPageInfo>> pageIndex_;
    unsigned moves_ = 0;
};
