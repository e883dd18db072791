#pragma once

#include <QMap>

#include "kit/facade/connect/OVConnectInfo.h"
#include "kit/facade/models/OVChatMessage.h"
#include "kit/facade/models/OVInvestigation.h"
#include "kit/facade/models/OVQuestion.h"
#include "kit/facade/models/OVUserInfo.h"
#include "kit/facade/video/OVVideoFrame.h"

class OVBroadcastManager;
class QImage;
struct OVAnnoBase;
struct OVDocPage;
struct OVDocument;

// How a live class reaches the application, always on the main thread. A delegate may call the
// manager from inside any of these, invalidate() included. Texts that aren't UTF-8 come absent.

/// The server has more refusals, without a name here.
enum class OVBroadcastJoinResult { Success, UnknownError, Locked, LastRefusal = 7 };
enum class OVBroadcastLeaveReason { Normal, Ejected, Timeout, Closed, EjectedWithReason };
enum class OVBroadcastStatus { Running = 1, Stopped = 2, Paused = 3 }; // stopped: also never begun
enum class OVUserUpdateFlag { Record, Role, Privilege, Status, Order };
enum class OVLotteryAction { Begin = 1, Result = 2, End = 3 };

/// The room itself.
class OVBroadcastDelegate {
public:
    /// After a success the class can be joined.
    virtual void didReceiveBroadcastConnectResult(OVBroadcastManager&, OVBroadcastConnectResult) {}
    /// In place of a connect result: this version of the application isn't served.
    virtual void upgradedAppDownLoadUrl(OVBroadcastManager&, const QString& /*url*/) {}
    virtual void didReceiveBroadcastJoinResult(OVBroadcastManager&, OVBroadcastJoinResult,
                                               qint64 /*selfUserID*/, bool /*rootSeverRebooted*/) {}
    virtual void didSelfLeaveBroadcastFor(OVBroadcastManager&, OVBroadcastLeaveReason) {}
    /// The kit joins again by itself; a join result follows.
    virtual void broadcastManagerWillStartReconnect(OVBroadcastManager&) {}
    virtual void networkStatus(OVBroadcastManager&, quint8 /*level*/) {}

    virtual void didSetLocked(OVBroadcastManager&, bool /*locked*/) {}
    virtual void didSetStatus(OVBroadcastManager&, OVBroadcastStatus) {}
    virtual void didSetRecordingStatus(OVBroadcastManager&, OVBroadcastStatus) {}
    virtual void didReceiveBroadcastInfoKey(OVBroadcastManager&, const QString& /*key*/,
                                            qint64 /*value*/) {}

    /// Also for myself.
    virtual void didReceiveOtherUser(OVBroadcastManager&, const OVUserInfo&) {}
    virtual void didLoseOtherUser(OVBroadcastManager&, qint64 /*userID*/) {}
    virtual void didUpdateUserInfo(OVBroadcastManager&, const OVUserInfo&, OVUserUpdateFlag) {}
    virtual void handUpUser(OVBroadcastManager&, qint64 /*userID*/, const QString& /*extraData*/) {}
    virtual void handDownUser(OVBroadcastManager&, qint64 /*userID*/) {}

    virtual void broadcastMessage(OVBroadcastManager&, const QString& /*text*/) {}
    virtual void checkinRequestCountingDownFrom(OVBroadcastManager&, qint64 /*seconds*/) {}
    virtual void checkinRequestResponsedUser(OVBroadcastManager&, qint64 /*userID*/) {}
    virtual void lotteryActionType(OVBroadcastManager&, OVLotteryAction,
                                   const QString& /*userNames*/) {}

    // The kit's settings. Only a text that it asks for can be changed.
    virtual void querySettingsInfoKeyStrValue(OVBroadcastManager&, const QString& /*key*/,
                                              QString& /*value*/) {}
    virtual void querySettingsInfoKeyNumberValue(OVBroadcastManager&, const QString& /*key*/,
                                                 int /*value*/) {}
    virtual void saveSettingsInfoKeyStrValue(OVBroadcastManager&, const QString& /*key*/,
                                             const QString& /*value*/) {}
    virtual void saveSettingsInfoKeyNumberValue(OVBroadcastManager&, const QString& /*key*/,
                                                int /*value*/) {}

protected:
    ~OVBroadcastDelegate() = default;
};

class OVBroadcastVideoDelegate {
public:
    virtual void didReceiveVideoModuleInitResult(OVBroadcastManager&, bool /*ready*/) {}

    /// The user sends video, which displayVideo() asks for.
    virtual void didUserJoinVideo(OVBroadcastManager&, const OVUserInfo&) {}
    virtual void didUserQuitVideo(OVBroadcastManager&, qint64 /*userID*/) {}
    virtual void didDisplayVideo(OVBroadcastManager&, const OVUserInfo&) {}
    virtual void didUndisplayVideo(OVBroadcastManager&, qint64 /*userID*/) {}
    virtual void didSetVideo(OVBroadcastManager&, const OVUserInfo&, bool /*active*/) {}
    /// When the main thread lags, only the newest frame of each user comes.
    virtual void renderVideoFrame(OVBroadcastManager&, qint64 /*userID*/, const OVVideoFrame&) {}

    virtual void isCameraAvailable(OVBroadcastManager&, bool /*available*/) {}
    virtual void broadcastManagerDidActivateCamera(OVBroadcastManager&) {}
    virtual void broadcastManagerDidInactivateCamera(OVBroadcastManager&) {}
    /// The camera runs only for a delegate that says so, and that is then told.
    virtual bool handlesCaptureVideo() const { return false; }
    virtual void broadcastManagerDidStartCaptureVideo(OVBroadcastManager&) {}

protected:
    ~OVBroadcastVideoDelegate() = default;
};

/// The kit plays and records by itself.
class OVBroadcastAudioDelegate {
public:
    virtual void didReceiveAudioModuleInitResult(OVBroadcastManager&, bool /*ready*/) {}

    virtual void isMicrophoneAvailable(OVBroadcastManager&, bool /*available*/) {}
    virtual void broadcastManagerDidActivateMicrophone(OVBroadcastManager&) {}
    virtual void broadcastManagerDidInactivateMicrophone(OVBroadcastManager&) {}
    virtual void didSetMicrophoneVolume(OVBroadcastManager&, qint64 /*volume*/) {}
    virtual void microphoneAudioWaveValue(OVBroadcastManager&, qint64 /*level*/) {}

    virtual void isSpeakerAvailable(OVBroadcastManager&, bool /*available*/) {}
    virtual void broadcastManagerDidActivateSpeaker(OVBroadcastManager&) {}
    virtual void broadcastManagerDidInactivateSpeaker(OVBroadcastManager&) {}
    virtual void didSetSpeakerVolume(OVBroadcastManager&, qint64 /*volume*/) {}
    virtual void speakerAudioWaveValue(OVBroadcastManager&, qint64 /*level*/) {} // of the mix
    virtual void speakerAudioWaveValueOfUser(OVBroadcastManager&, qint64 /*level*/,
                                             qint64 /*userID*/) {}

protected:
    ~OVBroadcastAudioDelegate() = default;
};

class OVBroadcastDesktopShareDelegate {
public:
    virtual void didReceiveDesktopShareModuleInitResult(OVBroadcastManager&, bool /*ready*/) {}
    virtual void didActivateDesktopShare(OVBroadcastManager&, qint64 /*userID*/) {} // -1: unknown
    virtual void renderDesktopShareFrame(OVBroadcastManager&, const QImage&) {}     // may be kept
    virtual void broadcastManagerDidInactivateDesktopShare(OVBroadcastManager&) {}

protected:
    ~OVBroadcastDesktopShareDelegate() = default;
};

/// The kit draws pages and annotations into the manager's document view by itself.
class OVBroadcastDocumentDelegate {
public:
    virtual void didReceiveDocModuleInitResult(OVBroadcastManager&, bool /*ready*/) {}
    virtual void didOpenDocument(OVBroadcastManager&, const OVDocument&) {}
    virtual void didCloseDocument(OVBroadcastManager&, quint32 /*docID*/) {}
    virtual void docSavedOnServer(OVBroadcastManager&, quint32 /*docID*/, bool /*saved*/,
                                  bool /*bySelf*/) {}
    virtual void didSlideToPage(OVBroadcastManager&, quint32 /*pageID*/, quint32 /*docID*/,
                                int /*step*/) {}
    virtual void didFinishLoadingPage(OVBroadcastManager&, const OVDocPage&, quint32 /*docID*/) {}
    /// Null for a kind that has nothing to draw.
    virtual void didReceiveAnno(OVBroadcastManager&, const OVAnnoBase*, quint32 /*pageID*/,
                                quint32 /*docID*/) {}
    /// The id 0 stands for all annotations of the page.
    virtual void didRemoveAnno(OVBroadcastManager&, qint64 /*annoID*/, quint32 /*pageID*/,
                               quint32 /*docID*/) {}

protected:
    ~OVBroadcastDocumentDelegate() = default;
};

class OVBroadcastChatDelegate {
public:
    /// Once it is ready, messages can be sent.
    virtual void didReceiveChatModuleInitResult(OVBroadcastManager&, bool /*ready*/) {}
    virtual void didReceivePrivateMessage(OVBroadcastManager&, const OVChatMessage&,
                                          const OVUserInfo& /*fromUser*/) {}
    virtual void didReceivePublicMessage(OVBroadcastManager&, const OVChatMessage&,
                                         const OVUserInfo& /*fromUser*/) {}
    virtual void didReceivePanelistMessage(OVBroadcastManager&, const OVChatMessage&,
                                           const OVUserInfo& /*fromUser*/) {}
    /// The message was public before the class was joined. It may come again at each join.
    virtual void didReceiveKeptMessage(OVBroadcastManager& manager, const OVChatMessage& message,
                                       const OVUserInfo& fromUser) {
        didReceivePublicMessage(manager, message, fromUser);
    }
    virtual void didSetChattingEnabled(OVBroadcastManager&, bool /*enabled*/) {} // for me

protected:
    ~OVBroadcastChatDelegate() = default;
};

class OVBroadcastQaDelegate {
public:
    virtual void didReceiveQaModuleInitResult(OVBroadcastManager&, bool /*ready*/) {}
    virtual void didSetQaEnabled(OVBroadcastManager&, bool /*enabled*/,
                                 bool /*questionAutoDispatch*/, bool /*questionAutoPublish*/) {}
    virtual void questionUpdatesOnStatus(OVBroadcastManager&, const OVQuestion&, OVQuestionStatus) {
    }

protected:
    ~OVBroadcastQaDelegate() = default;
};

/// Votes and answer cards.
class OVBroadcastInvestigationDelegate {
public:
    virtual void didReceiveInvestigationModuleInitResult(OVBroadcastManager&, bool /*ready*/) {}
    virtual void didAddNewInvestigation(OVBroadcastManager&, const OVInvestigation&) {}
    virtual void didRemoveInvestigation(OVBroadcastManager&, const OVInvestigation&) {}
    virtual void didPublishInvestigation(OVBroadcastManager&, const OVInvestigation&) {}
    virtual void didSubmitInvestigation(OVBroadcastManager&, const OVInvestigation&) {} // anybody
    virtual void didPublishInvestigationResult(OVBroadcastManager&, const OVInvestigation&) {}
    virtual void didTerminateInvestigation(OVBroadcastManager&, const OVInvestigation&) {}
    virtual void didPostInvestigationURL(OVBroadcastManager&, const QString& /*url*/) {}

    /// The items' texts by their ids in decimal.
    virtual void didOnCardPublish(OVBroadcastManager&, const QMap<QString, QString>& /*items*/,
                                  OVCardType) {}
    virtual void didOnCardSubmit(OVBroadcastManager&, const QList<int>& /*chosenItems*/,
                                 qint64 /*userId*/) {}
    virtual void didOnCardResultPublish(OVBroadcastManager&, const QList<OVCardAnswerInfo>&,
                                        OVCardType, qint64 /*totalSubmitted*/) {}
    virtual void broadcastManager_didOnCardEnd(OVBroadcastManager&) {}

protected:
    ~OVBroadcastInvestigationDelegate() = default;
};
