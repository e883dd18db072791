/*
 * Turns play, stop, skip and pause calls into messages that leave through the sink, and turns the
 * server's answers back into sink calls. Both halves share current_, the id of the file that
 * plays, which decides whether a new start is sent. A start sets it; stops, failed starts and the
 * server's status messages change it later. The answers come in several forms with different
 * fields, and where a form lacks a value the sink gets 0.
 */
#include "kit/room/lod/CVmLiveOnDemand.h"

#include "kit/room/lod/LodItem.h"

template <class Message>
int CVmLiveOnDemand::Send(const Message& message, SendFlags flags) {
    CDataPackage package;
    if (const int result = CVmLiveOnDemandBase::Encode(message, package)) return result;
    return sink_.SendLiveOnDemandData(package, flags);
}

// The local flag is logged but does not go into the message.
int CVmLiveOnDemand::OptLiveOnDemand(LodOperation operation, const std::string& url, uint32_t time,
                                     bool local, uint32_t loopCount) {
    logInfo("CVmLiveOnDemand::OptLiveOnDemand opt_type ", operation, " file ", url, " dwTimeStamp ",
            time, " Is Local ", local, " iLoopCount = ", loopCount, " this=", this);
    return Send(CVmLiveOnDemandLiveFile_extension{operation, time, url, loopCount});
}

int CVmLiveOnDemand::StartLiveOnDemand(const std::string& url, uint32_t time, bool local,
                                       uint32_t loopCount) {
    // A repeat for the same id succeeds with nothing sent. To have the file played again, current_
    // must be cleared first, by StopLiveOnDemand or by an answer from the server.
    if (url == current_) return RESULT_OK;
    if (!current_.empty()) {
        logError("CVmLiveOnDemand::StartLiveOnDemand, file play alread start m_strFileUrl ",
                 current_, " strFileUrl ", url, " this=", this);
        return RESULT_FAILURE;
    }
    const int result = OptLiveOnDemand(LodOperation::Play, url, time, local, loopCount);
    // Set once the message is out: after a failed send current_ stays empty and the call can be
    // repeated.
    if (result == RESULT_OK) current_ = url;
    return result;
}

int CVmLiveOnDemand::StopLiveOnDemand(const std::string& url, uint32_t time, bool local) {
    // Cleared before the send and whatever its result, so that a stop without a session still lets
    // the next start through. ModuleLod::OnUnRegister counts on this.
    current_.clear();
    return OptLiveOnDemand(LodOperation::Stop, url, time, local);
}

int CVmLiveOnDemand::SkipLiveOnDemand(const std::string& url, uint32_t time, bool local) {
    return OptLiveOnDemand(LodOperation::Skip, url, time, local);
}

int CVmLiveOnDemand::PauseLiveOnDemand(const std::string& url, uint32_t time, bool withoutUrl,
                                       bool flag) {
    logInfo("CVmLiveOnDemand::PauseLiveOnDemand this=", this);
    return Send(CVmLiveOnDemandLiveFile{LodOperation::Pause, time, withoutUrl ? "" : url, !flag});
}

int CVmLiveOnDemand::SendLiveStatus(uint32_t status, bool silent) {
    return silent ? RESULT_OK : Send(CVmLiveOnDemandtypeLiveStatus{status, current_});
}

int CVmLiveOnDemand::SendLocalFileData(const CDataPackage& data, SendFlags flags, uint32_t value) {
    return Send(
        CVmLiveOnDemandLocalFileData{static_cast<uint16_t>(flags), value, data.DuplicatePackage()},
        flags);
}

int CVmLiveOnDemand::ReceivedData(std::string_view bytes) {
    CDataPackage package = CDataPackage::View(bytes.data(), bytes.size());
    CVmLiveOnDemandBase pdu;
    if (const int result = CVmLiveOnDemandBase::DecodePdu(package, pdu); result || !pdu) {
        logError("CVmLiveOnDemand::ReceivedData can not decode pdu ", result, " this=", this);
        return RESULT_FAILURE;
    }
    // The plain start and stop responses are recognised and change nothing here. A message of
    // unknown type is logged and still gives RESULT_OK; failure is kept for bytes that can't be
    // decoded.
    const bool known = pdu.As<CVmLiveOnDemandStartRspn>() || pdu.As<CVmLiveOnDemandStopRspn>() ||
                       pdu.Dispatch(this, &CVmLiveOnDemand::OnAnswer, &CVmLiveOnDemand::OnAnswerEx,
                                    &CVmLiveOnDemand::OnAnswerEx1, &CVmLiveOnDemand::OnStatus);
    if (!known)
        logError("CVmLiveOnDemand.ReceivedData.switch pduBase->GetType()=", pdu.GetType(),
                 " this=", this);
    return RESULT_OK;
}

void CVmLiveOnDemand::OnAnswer(const CVmLiveOnDemandLiveFileRspn& answer) {
    const auto& [result, operation, time, url] = answer;
    logInfo("CVmLiveOnDemand::ReceivedData type ", operation, " this=", this);
    // This form has a single time field: a start passes it on as the total, a stop as the time
    // played, and a pause just tests it for 0.
    if (operation == LodOperation::Play) Started(result, url, time, 0, 0);
    if (operation == LodOperation::Skip) sink_.OnSkipLiveOnDemandConfirm(result, url, time);
    if (operation == LodOperation::Stop) Stopped(result, url, time, 0);
    if (operation == LodOperation::Pause)
        sink_.OnPauseLiveOnDemandConfirm(result, url, 0, time == 0);
}

void CVmLiveOnDemand::OnAnswerEx(const CVmLiveOnDemandLiveFileRspnEx& answer) {
    const auto& [result, operation, total, extension, url] = answer;
    // Stop and skip answers in this form are dropped. The start position, which the form lacks,
    // becomes 0.
    if (operation == LodOperation::Play || operation == LodOperation::Pause)
        OnAnswerEx1({result, operation, total, extension, 0, url});
}

void CVmLiveOnDemand::OnAnswerEx1(const CVmLiveOnDemandLiveFileRspnEx1& answer) {
    const auto& [result, operation, total, extension, start, url] = answer;
    logInfo("CVmLiveOnDemand::ReceivedData type ", operation, " start ", start, " file ", url,
            " extension ", extension, " this=", this);
    switch (operation) {
        case LodOperation::Play:
            return Started(result, url, total, extension, start);
        case LodOperation::Skip:
            return sink_.OnStartLiveOnDemandConfirm(result, url, total, extension, start);
        case LodOperation::Stop:
            // In a stop answer the start field holds the time played.
            return Stopped(result, url, start, total);
        case LodOperation::Pause:
            // The position has 64 bits, with extension as the upper half: extension 1 and total 5
            // give 4294967301. The cast must come before the shift, since a 32-bit value can't be
            // shifted by 32.
            return sink_.OnPauseLiveOnDemandConfirm(result, url, uint64_t{extension} << 32 | total,
                                                    extension == 0);
        case LodOperation::FileInit:
            // This answer carries a bare url while current_ holds a whole id, so the url part is
            // compared. With current_ "local*7*a.mp4*C:/a.mp4", the answer "C:/a.mp4" matches and
            // frees the client for the next start.
            if (ParseLodId(current_).url == url) current_.clear();
            return sink_.OnFileInit(result, url, total);
        default:
            return;
    }
}

void CVmLiveOnDemand::OnStatus(const CVmLiveOnDemandtypeLiveStatus& status) {
    // The server's word replaces current_ even if this client started nothing; StartLiveOnDemand
    // then refuses any other file until it is cleared.
    current_ = status.url;
    sink_.OnLiveOnDemandStatus(status.url, status.status);
}

// The sink may start the next file from inside the call.

void CVmLiveOnDemand::Started(int result, const std::string& url, uint32_t total,
                              uint32_t loopCount, uint32_t start) {
    // Must come before the sink call, or a start made from inside it would be refused.
    if (result != 0) current_.clear();
    sink_.OnStartLiveOnDemandConfirm(result, url, total, loopCount, start);
}

void CVmLiveOnDemand::Stopped(int result, const std::string& url, uint32_t played, uint32_t total) {
    // A late answer for an earlier file leaves the one that plays now in place.
    if (url == current_) current_.clear();
    sink_.OnStopLiveOnDemandConfirm(result, url, played, total);
}
