#include "kit/facade/FacadeLog.h"
#include "kit/facade/OVBroadcastManager.h"
#include "kit/facade/models/OVConverter.h"
#include "kit/room/Routine.h"
#include "kit/room/doc/KtDocument.h"
#include "kit/room/qa/ModuleQa.h"
#include "kit/room/vote/CVoteGroup.h"
#include "platform/core/Text.h"

using namespace OVConverter;
using platform::format;

namespace {

/// One operation of the manager, which stands in the log with its details.
class Operation {
public:
    explicit Operation(IRoutine* routine, const QString& details = {},
                       std::source_location where = std::source_location::current())
        : routine_(routine) {
        facadeLog(details, where);
        if (!routine) facadeLog("mRoutine is nil", where);
    }

    /// The routine's answer; without a routine false, 0 or null.
    template <class Result, class... Parameters, class... Arguments>
    Result ask(Result (IRoutine::*operation)(Parameters...), Arguments&&... arguments) const {
        return routine_ ? (routine_->*operation)(std::forward<Arguments>(arguments)...) : Result{};
    }

    /// The routine's answer; without a routine true.
    template <class... Arguments>
    bool askIfThere(Arguments&&... arguments) const {
        return !routine_ || ask(std::forward<Arguments>(arguments)...);
    }

private:
    IRoutine* routine_;
};

QString describe(const OVChatMessage& message) {
    return "text: " + message.text() + " richText: " + message.richText();
}

QString describe(quint32 docId, quint32 pageId) {
    return format("docId =%u ,pageId=%u", docId, pageId);
}

std::shared_ptr<OVDocument> modelOf(const KtDocument* document) {
    return document ? convertFromKtDoc(*document) : nullptr;
}

} // namespace

bool OVBroadcastManager::join() { return Operation(routine()).ask(&IRoutine::RoomJoin); }

bool OVBroadcastManager::leaveAndShouldTerminateBroadcast(bool terminate) {
    return Operation(routine(), format("bTerminated: %d", terminate))
        .ask(&IRoutine::RoomLeave, terminate);
}

bool OVBroadcastManager::setStatus(OVBroadcastStatus status) {
    return Operation(routine()).ask(&IRoutine::RoomPublish, convertFromOVBroadcastStatus(status));
}

quint32 OVBroadcastManager::broadcastRunningTime() {
    return Operation(routine()).ask(&IRoutine::RoomGetRunningTime);
}

bool OVBroadcastManager::setRecordingStatus(OVBroadcastStatus status) {
    return Operation(routine()).ask(&IRoutine::RoomRecord, convertFromOVBroadcastStatus(status));
}

bool OVBroadcastManager::setBroadcastInfo(const QString& key, qint64 value) {
    return Operation(routine()).ask(&IRoutine::RoomSetData, key.toStdString(), value);
}

bool OVBroadcastManager::activateUserMicrophone(qint64 userID) {
    return Operation(routine()).ask(&IRoutine::RoomOpenUserMic, userId(userID));
}

bool OVBroadcastManager::inactivateUserMicrophone(qint64 userID) {
    return Operation(routine()).ask(&IRoutine::RoomCloseUserMic, userId(userID));
}

bool OVBroadcastManager::activateUserCamera(qint64 userID) {
    return Operation(routine()).ask(&IRoutine::RoomOpenUserCamera, userId(userID));
}

bool OVBroadcastManager::inactivateUserCamera(qint64 userID) {
    return Operation(routine()).ask(&IRoutine::RoomCloseUserCamera, userId(userID));
}

bool OVBroadcastManager::ejectUser(qint64 userID) {
    return Operation(routine()).ask(&IRoutine::RoomEjectUser, userId(userID), false);
}

bool OVBroadcastManager::inviteWebUser(qint64 userID, bool close) {
    return Operation(routine()).ask(&IRoutine::RoomInviteWebUser, userId(userID), close);
}

bool OVBroadcastManager::setUser(qint64 userID, bool chatEnabled) {
    return Operation(routine(), format("userID: %lld  enabled:%d", userID, chatEnabled))
        .ask(&IRoutine::RoomSetUserChatEnabled, userId(userID), chatEnabled);
}

bool OVBroadcastManager::handUp(const QString& extraData) {
    return Operation(routine()).ask(&IRoutine::RoomHandUp, extraData.toStdString());
}

bool OVBroadcastManager::handDown() {
    return Operation(routine()).ask(&IRoutine::RoomHandDown, false);
}

bool OVBroadcastManager::checkinCountDownFrom(int seconds) {
    return Operation(routine()).ask(&IRoutine::RoomRollcall, seconds);
}

bool OVBroadcastManager::checkin() { return Operation(routine()).ask(&IRoutine::RoomRollcallAck); }

QList<OVIDCInfo> OVBroadcastManager::getIDCArray() {
    std::vector<IdcName> centres;
    if (routine()) routine()->GetIDCList(centres);
    return each<QList<OVIDCInfo>>(centres, [current = currentIDC()](const IdcName& centre) {
        return OVIDCInfo{text(centre.id), text(centre.name), text(centre.id) == current};
    });
}

QString OVBroadcastManager::currentIDC() {
    if (!routine()) return {};
    std::string id;
    routine()->GetCurrentIDC(id);
    return text(id);
}

void OVBroadcastManager::setCurrentIDC(const QString& id) {
    if (routine() && !id.isNull()) routine()->SetCurrentIDC(id.toStdString());
}

bool OVBroadcastManager::activateMicrophone() {
    return Operation(routine()).ask(&IRoutine::AudioMicOpen);
}

bool OVBroadcastManager::inactivateMicrophone() {
    return Operation(routine()).ask(&IRoutine::AudioMicClose);
}

bool OVBroadcastManager::activateSpeaker() {
    if (routine()) RoutineActivateSpeaker();
    return Operation(routine()).ask(&IRoutine::AudioSpeakerOpen);
}

bool OVBroadcastManager::inactivateSpeaker() {
    return Operation(routine()).ask(&IRoutine::AudioSpeakerClose);
}

bool OVBroadcastManager::muteMicrophone(bool mute) {
    return Operation(routine(), format("bMute: %d", mute)).ask(&IRoutine::AudioMuteMic, mute);
}

bool OVBroadcastManager::isMicrophoneMute() {
    return Operation(routine()).ask(&IRoutine::AudioIsMicMuted);
}

bool OVBroadcastManager::muteSpeaker(bool mute) {
    return Operation(routine(), format("bMute: %d", mute)).ask(&IRoutine::AudioMuteSpeaker, mute);
}

bool OVBroadcastManager::isSpeakerMute() {
    return Operation(routine()).ask(&IRoutine::AudioIsSpeakerMuted);
}

qint64 OVBroadcastManager::microphoneVolume() {
    return Operation(routine()).ask(&IRoutine::AudioGetMicVolume);
}

bool OVBroadcastManager::setMicrophoneVolume(qint64 volume) {
    return Operation(routine()).ask(&IRoutine::AudioSetMicVolume, uint16_t(volume));
}

qint64 OVBroadcastManager::speakerVolume() {
    return Operation(routine()).ask(&IRoutine::AudioGetSpeakerVolume);
}

bool OVBroadcastManager::setSpeakerVolume(qint64 volume) {
    return Operation(routine()).ask(&IRoutine::AudioSetSpeakerVolume, uint16_t(volume));
}

bool OVBroadcastManager::activateCamera() {
    return Operation(routine()).ask(&IRoutine::VideoOpenCamera);
}

bool OVBroadcastManager::inactivateCamera() {
    return Operation(routine()).ask(&IRoutine::VideoCloseCamera);
}

void OVBroadcastManager::switchToBackCamera(bool backCamera, bool landScape) {
    usingBackCamera_ = backCamera;
    cameraLandScape_ = landScape;
    inactivateCamera();
    activateCamera();
}

bool OVBroadcastManager::displayVideo(qint64 userID) {
    return Operation(routine(), format("userID: %lld", userID))
        .ask(&IRoutine::VideoDisplay, userId(userID));
}

bool OVBroadcastManager::undisplayVideo(qint64 userID) {
    return Operation(routine(), format("userID: %lld", userID))
        .ask(&IRoutine::VideoUndisplay, userId(userID));
}

bool OVBroadcastManager::setVideo(qint64 userID, bool active) {
    return Operation(routine(), format("userID:  %lld  active: %d", userID, active))
        .ask(&IRoutine::VideoActive, userId(userID), active);
}

bool OVBroadcastManager::sendMessage(const OVChatMessage& message, qint64 toUser) {
    return Operation(routine(), describe(message) + format(" userID: %lld", toUser))
        .ask(&IRoutine::ChatSendToUser, message.text().toStdString(),
             message.richText().toStdString(), userId(toUser));
}

bool OVBroadcastManager::sendMessageToPanelist(const OVChatMessage& message) {
    return Operation(routine(), describe(message))
        .ask(&IRoutine::ChatSendToPanelist, message.text().toStdString(),
             message.richText().toStdString());
}

bool OVBroadcastManager::sendMessageToPublic(const OVChatMessage& message) {
    return Operation(routine(), describe(message))
        .ask(&IRoutine::ChatSendToPublic, message.text().toStdString(),
             message.richText().toStdString());
}

bool OVBroadcastManager::askQuestion(const QString& question) {
    return Operation(routine()).ask(&IRoutine::QaAddQuestion, question.toStdString());
}

bool OVBroadcastManager::answerQuestion(const QString& questionID, const QString& answer) {
    return Operation(routine()).ask(&IRoutine::QaAddAnswer, questionID.toStdString(),
                                    answer.toStdString());
}

bool OVBroadcastManager::setQuestion(const QString& questionID, bool publish) {
    return Operation(routine(), "questionID " + questionID + format("  isPublished: %d", publish))
        .ask(&IRoutine::QaPublish, questionID.toStdString(), publish);
}

void OVBroadcastManager::setQaHistoryMode(qint64 mode) {
    facadeLog(QString::number(mode));
    qaHistoryMode_ = mode;
    ModuleQa::SetHistoryOff(int(mode));
}

bool OVBroadcastManager::submitInvestigation(const QString& id,
                                             const QList<OVInvestigationMyAnswer>& answers) {
    return Operation(routine(),
                     "investigationID: " + id + format("  answersArrayCount:%lld", answers.size()))
        .ask(&IRoutine::VoteSubmit, id.toStdString(),
             each<std::vector<CVoteResultItem>>(answers, convertFromInvestigationMyAnswer));
}

bool OVBroadcastManager::cardSubmit(const QList<int>& chosenItems) {
    return routine() && routine()->VoteCardSubmit({chosenItems.begin(), chosenItems.end()});
}

quint32 OVBroadcastManager::publishDocOpen(const QString& fileName) {
    const auto document = publishDocOpenTwo(fileName);
    if (!document) return noDocument;
    publishDocTranslateBegin(document->docID);
    return document->docID;
}

std::shared_ptr<OVDocument> OVBroadcastManager::publishDocOpenTwo(const QString& fileName) {
    return modelOf(Operation(routine(), "docFileName =" + fileName)
                       .ask(&IRoutine::DocOpen, fileName.toStdString()));
}

bool OVBroadcastManager::publishDocTranslateBegin(quint32 fileHandle) {
    return Operation(routine(), format("fileHandle =%u", fileHandle))
        .ask(&IRoutine::DocTranslateBegin, fileHandle);
}

bool OVBroadcastManager::publishDocTranslataData(quint32 fileHandle, const TranslatedPage& page) {
    KtPage record;
    record.id = page.pageHandle;
    record.width = int16_t(page.pageWidth);
    record.height = int16_t(page.pageHeight);
    record.bitCount = 64;
    record.titleText = page.titleText.toStdString();
    record.fullText = page.fullText.toStdString();
    record.animationConfig = page.aniCfg.toStdString();
    record.comment = page.pageComment.toStdString();
    record.bytes = share(page.data.toStdString());
    return Operation(routine(), format("fileHandle =%u", fileHandle))
        .ask(&IRoutine::DocTranslateData, fileHandle, record);
}

bool OVBroadcastManager::publishDocTranslateEnd(quint32 fileHandle, bool success) {
    return Operation(routine(), format("fileHandle =%u", fileHandle))
        .ask(&IRoutine::DocTranslateEnd, fileHandle, success);
}

std::shared_ptr<OVDocument> OVBroadcastManager::publishDocGetCurrentDoc() {
    return modelOf(Operation(routine()).ask(&IRoutine::DocGetCurrent));
}

bool OVBroadcastManager::publishDocRemoteOpen(const QString& fileName) {
    return Operation(routine(), "docFileName =" + fileName)
        .askIfThere(&IRoutine::DocRemoteOpen, fileName.toStdString());
}

bool OVBroadcastManager::publishDocGotoPage(quint32 docId, quint32 pageId, bool sync2other) {
    return Operation(routine(), describe(docId, pageId))
        .askIfThere(&IRoutine::DocGotoPage, docId, pageId, sync2other);
}

bool OVBroadcastManager::publishDocGotoAnimation(quint32 docId, quint32 pageId, int step,
                                                 bool sync2other) {
    return Operation(routine(), describe(docId, pageId) + format(" ,step=%d", step))
        .askIfThere(&IRoutine::DocGotoAnimation, docId, pageId, step, sync2other);
}

bool OVBroadcastManager::publishDocSaveToServer(quint32 docId) {
    return Operation(routine(), format("docId =%u", docId))
        .askIfThere(&IRoutine::DocSaveToServer, docId);
}

bool OVBroadcastManager::publishDocClose(quint32 docId) {
    return Operation(routine(), format("docId =%u", docId))
        .askIfThere(&IRoutine::DocClose, docId, false);
}

bool OVBroadcastManager::publishDocAddAnnotation(quint32 docId, quint32 pageId, OVAnnoBase& anno) {
    const auto record = convertFromOVAnno(anno);
    if (!record) return false;
    const bool isAdded = Operation(routine(), describe(docId, pageId))
                             .askIfThere(&IRoutine::DocAddAnno, docId, pageId, *record);
    anno.annoID = record->id;
    anno.pageID = record->pageId;
    anno.docID = record->docId;
    return isAdded;
}

bool OVBroadcastManager::publishDocRemoveAnnotation(quint32 docId, quint32 pageId,
                                                    const OVAnnoBase& anno) {
    const auto record = convertFromOVAnno(anno);
    return record && Operation(routine(), describe(docId, pageId))
                         .askIfThere(&IRoutine::DocRemoveAnno, docId, pageId, *record);
}

bool OVBroadcastManager::publishDocRemoveAllAnnotation(quint32 docId, quint32 pageId) {
    return Operation(routine(), describe(docId, pageId))
        .askIfThere(&IRoutine::DocRemoveAllAnno, docId, pageId);
}
