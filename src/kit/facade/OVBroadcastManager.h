#pragma once

#include <memory>

#include "kit/facade/OVBroadcastDelegates.h"
#include "platform/core/Weak.h"

class IIOSAudioEngineSink;
class IRoutine;
class OVDocDisplay;
namespace platform {
class Camera;
}

/// The application's way into a live class, on the main thread: set the delegates, connect, join
/// when the connect result is a success, and at the end leave and invalidate.
///
/// The kit starts with the first delegate or connect, and until then operations do nothing. An
/// operation answers whether it was accepted; what comes of it reaches the delegates.
///
/// A program links kit-facade and includes this header, those in views/, and
/// facade-base/OVDocument.h for documents and annotations. What else these include is public, too;
/// the rest is the kit's own.
class OVBroadcastManager {
public:
    template <class Interface>
    using Weak = platform::Weak<Interface>;

    static OVBroadcastManager& sharedBroadcastManager();

    // A delegate is a platform::Living, which is held weakly, and {} takes it away. After
    // invalidate() it is heard again only when it has been set again.
    void setBroadcastDelegate(Weak<OVBroadcastDelegate> delegate);
    void setDesktopShareDelegate(Weak<OVBroadcastDesktopShareDelegate> delegate);
    void setAudioDelegate(Weak<OVBroadcastAudioDelegate> delegate); // without it, no sound
    void setVideoDelegate(Weak<OVBroadcastVideoDelegate> delegate);
    /// Without a document delegate no pages are shown. One that is set after a join works from the
    /// next one on.
    void setDocumentDelegate(Weak<OVBroadcastDocumentDelegate> delegate);
    void setChatDelegate(Weak<OVBroadcastChatDelegate> delegate);
    void setQaDelegate(Weak<OVBroadcastQaDelegate> delegate);
    void setInvestigationDelegate(Weak<OVBroadcastInvestigationDelegate> delegate);
    /// An OVDocView. One that is set during a class waits for the next page.
    void setDocumentView(Weak<OVDocDisplay> view) { documentView_ = std::move(view); }

    auto* broadcastDelegate() const { return broadcastDelegate_.get(); }
    auto* desktopShareDelegate() const { return desktopShareDelegate_.get(); }
    auto* audioDelegate() const { return audioDelegate_.get(); }
    auto* videoDelegate() const { return videoDelegate_.get(); }
    auto* documentDelegate() const { return documentDelegate_.get(); }
    auto* chatDelegate() const { return chatDelegate_.get(); }
    auto* qaDelegate() const { return qaDelegate_.get(); }
    auto* investigationDelegate() const { return investigationDelegate_.get(); }
    OVDocDisplay* documentView() const { return documentView_.get(); }

    /// Asks the site for the launch text. False without a domain, or without webcast id and room
    /// number. Only the newest request is answered.
    bool connectBroadcastWithConnectInfo(const OVConnectInfo& info);
    bool connectBroadcastWithKeyValueString(const QString& launchText);
    bool connectBroadcastWithLaunchCode(const QString& launchCode);
    /// False without launch data, and in a class. It has no time limit of its own: while the site
    /// is silent it goes on asking, until the class is left.
    bool join();
    /// didSelfLeaveBroadcastFor follows if the class has let me in, which may be just before the
    /// join result; otherwise a join or a reconnect simply ends. While the site is still being
    /// asked this stops nothing: invalidate() does.
    bool leaveAndShouldTerminateBroadcast(bool terminate);
    /// Drops the class, and no delegate hears more of it. May be called from inside a delegate. A
    /// connect under way still reports its failure, and its success to delegates that are set
    /// again.
    void invalidate();

    /// Every 20 ms the kit delivers what has happened. The manager starts that by itself.
    void startHeartBeating();
    static void heartBeat();

    void setLogLevel(qint64 level); // 0 (errors) to 3; others are ignored
    /// Sends all output into the diagnosis folder from now on, the kits' log too, and records
    /// crashes there. Without a level of its own the log has every step.
    void redirectLogToFile();

    // The room
    bool setStatus(OVBroadcastStatus status);
    quint32 broadcastRunningTime(); // seconds
    bool setRecordingStatus(OVBroadcastStatus status);
    bool setBroadcastInfo(const QString& key, qint64 value);
    bool activateUserMicrophone(qint64 userID);
    bool inactivateUserMicrophone(qint64 userID);
    bool activateUserCamera(qint64 userID);
    bool inactivateUserCamera(qint64 userID);
    bool ejectUser(qint64 userID);
    bool inviteWebUser(qint64 userID, bool close); // to speak, or no longer
    bool setUser(qint64 userID, bool chatEnabled);
    bool handUp(const QString& extraData);
    bool handDown();
    bool checkinCountDownFrom(int seconds);
    bool checkin();

    QList<OVIDCInfo> getIDCArray();
    QString currentIDC();
    void setCurrentIDC(const QString& id);

    // Sound
    bool activateMicrophone();
    bool inactivateMicrophone();
    bool activateSpeaker();
    bool inactivateSpeaker();
    bool muteMicrophone(bool mute);
    bool isMicrophoneMute();
    bool muteSpeaker(bool mute);
    bool isSpeakerMute();
    qint64 microphoneVolume();
    bool setMicrophoneVolume(qint64 volume);
    qint64 speakerVolume();
    bool setSpeakerVolume(qint64 volume);

    // Video
    bool activateCamera();
    bool inactivateCamera();
    void switchToBackCamera(bool backCamera, bool landScape); // and opens it anew
    bool usingBackCamera() const { return usingBackCamera_; }
    bool cameraLandScape() const { return cameraLandScape_; }
    bool displayVideo(qint64 userID);
    bool undisplayVideo(qint64 userID);
    bool setVideo(qint64 userID, bool active);

    // Chat, questions, votes. They refuse a text that is too long (ten thousand Chinese characters
    // pass), and the chat a fourth message within 5 ms.
    bool sendMessage(const OVChatMessage& message, qint64 toUser);
    bool sendMessageToPanelist(const OVChatMessage& message);
    bool sendMessageToPublic(const OVChatMessage& message);
    bool askQuestion(const QString& question);
    bool answerQuestion(const QString& questionID, const QString& answer);
    bool setQuestion(const QString& questionID, bool publish);
    void setQaHistoryMode(qint64 mode); // 1: questions from before my join are dropped
    qint64 qaHistoryMode() const { return qaHistoryMode_; }
    bool submitInvestigation(const QString& id, const QList<OVInvestigationMyAnswer>& answers);
    bool cardSubmit(const QList<int>& chosenItems);

    // Documents, for a presenter
    static constexpr quint32 noDocument = 0xFFFFFFFF;
    struct TranslatedPage {
        quint32 pageHandle = 0;
        quint32 pageWidth = 0;
        quint32 pageHeight = 0;
        QString titleText{};
        QString fullText{};
        QString aniCfg{};
        QString pageComment{};
        QByteArray data{}; // a SWF movie or a JPEG picture
    };
    /// Opens a document and begins its translation. The id is the file handle for its pages.
    quint32 publishDocOpen(const QString& fileName);
    std::shared_ptr<OVDocument> publishDocOpenTwo(const QString& fileName); // only opens it
    bool publishDocTranslateBegin(quint32 fileHandle);
    bool publishDocTranslataData(quint32 fileHandle, const TranslatedPage& page);
    bool publishDocTranslateEnd(quint32 fileHandle, bool success);
    std::shared_ptr<OVDocument> publishDocGetCurrentDoc();
    // From here on, the operations on documents answer true also while the kit isn't started.
    bool publishDocRemoteOpen(const QString& fileName);
    bool publishDocGotoPage(quint32 docId, quint32 pageId, bool sync2other);
    bool publishDocGotoAnimation(quint32 docId, quint32 pageId, int step, bool sync2other);
    bool publishDocSaveToServer(quint32 docId);
    bool publishDocClose(quint32 docId);
    /// Takes an annotation of facade-base/OVAnno.h, and gives it its ids. An OVAnnoFreePenEx is
    /// seen while it is drawn: it begins with a point, is added to by one point at a time, and
    /// ends.
    bool publishDocAddAnnotation(quint32 docId, quint32 pageId, OVAnnoBase& anno);
    bool publishDocRemoveAnnotation(quint32 docId, quint32 pageId, const OVAnnoBase& anno);
    bool publishDocRemoveAllAnnotation(quint32 docId, quint32 pageId);

    // Kept for the application
    std::shared_ptr<platform::Camera> avsession; // of the last capture, for a preview
    IIOSAudioEngineSink* audioDataSender = nullptr;

private:
    struct Connection;
    class Pulse;

    OVBroadcastManager();
    ~OVBroadcastManager();
    Connection& connection();  // made if need be
    IRoutine* routine() const; // null without a connection

    std::unique_ptr<Pulse> pulse_;
    std::unique_ptr<Connection> connection_;
    Weak<OVBroadcastDelegate> broadcastDelegate_;
    Weak<OVBroadcastDesktopShareDelegate> desktopShareDelegate_;
    Weak<OVBroadcastAudioDelegate> audioDelegate_;
    Weak<OVBroadcastVideoDelegate> videoDelegate_;
    Weak<OVBroadcastDocumentDelegate> documentDelegate_;
    Weak<OVBroadcastChatDelegate> chatDelegate_;
    Weak<OVBroadcastQaDelegate> qaDelegate_;
    Weak<OVBroadcastInvestigationDelegate> investigationDelegate_;
    Weak<OVDocDisplay> documentView_;
    unsigned connects_ = 0; // only the newest is answered
    bool usingBackCamera_ = false;
    bool cameraLandScape_ = false;
    qint64 qaHistoryMode_ = 0;
};
