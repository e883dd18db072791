#include "kit/facade/OVBroadcastManager.h"

#include "kit/facade-base/Heartbeat.h"
#include "kit/facade/FacadeLog.h"
#include "kit/facade/connect/OVBroadcastInitHelper.h"
#include "kit/facade/diagnosis/OVDiagnosisInfo.h"
#include "kit/facade/events/OVAudioEvent.h"
#include "kit/facade/events/OVChatEvent.h"
#include "kit/facade/events/OVDesktopShareEvent.h"
#include "kit/facade/events/OVDocEvent.h"
#include "kit/facade/events/OVInvestigationEvent.h"
#include "kit/facade/events/OVQaEvent.h"
#include "kit/facade/events/OVRoomEvent.h"
#include "kit/facade/events/OVVideoEvent.h"
#include "kit/room/Routine.h"

using namespace std::chrono_literals;

namespace {

/// Makes the sink and gives it to the routine, unless it is there.
template <class Sink, class Interface>
void listen(OVBroadcastManager& manager, std::optional<Sink>& sink,
            void (IRoutine::*setSink)(Interface*)) {
    if (!sink) (RoutineInstance()->*setSink)(&sink.emplace(manager));
}

} // namespace

/// The heartbeat, which goes on for a while after a class, so that its connections end in order.
class OVBroadcastManager::Pulse : public platform::Living {
public:
    void start() {
        end_.stop();
        heartbeat_.start(20ms, heartBeat);
    }
    void fade() {
        if (heartbeat_.isBeating()) end_.once(2s, [this] { heartbeat_.stop(); });
    }

private:
    Heartbeat heartbeat_;
    platform::Timer end_;
};

/// The routine is there for as long as this is, and lets go of the sinks before they go.
struct OVBroadcastManager::Connection {
    ~Connection() { RoutineRelease(); }

    std::optional<OVRoomEvent> room;
    std::optional<OVAudioEvent> audio;
    std::optional<OVVideoEvent> video;
    std::optional<OVDesktopShareEvent> desktopShare;
    std::optional<OVDocEvent> documents;
    std::optional<OVChatEvent> chat;
    std::optional<OVQaEvent> qa;
    std::optional<OVInvestigationEvent> investigation;
};

OVBroadcastManager& OVBroadcastManager::sharedBroadcastManager() {
    static auto* manager = new OVBroadcastManager;
    return *manager;
}

OVBroadcastManager::OVBroadcastManager() : pulse_(std::make_unique<Pulse>()) {
    Heartbeat::kitsWillShutDown().connect(pulse_.get(), [this] { invalidate(); });
}

OVBroadcastManager::~OVBroadcastManager() = default;

OVBroadcastManager::Connection& OVBroadcastManager::connection() {
    if (!connection_) connection_ = std::make_unique<Connection>();
    startHeartBeating();
    return *connection_;
}

IRoutine* OVBroadcastManager::routine() const { return connection_ ? RoutineInstance() : nullptr; }

void OVBroadcastManager::setBroadcastDelegate(Weak<OVBroadcastDelegate> delegate) {
    broadcastDelegate_ = std::move(delegate);
    listen(*this, connection().room, &IRoutine::SetRoomEvent);
}

void OVBroadcastManager::setDesktopShareDelegate(Weak<OVBroadcastDesktopShareDelegate> delegate) {
    desktopShareDelegate_ = std::move(delegate);
    listen(*this, connection().desktopShare, &IRoutine::SetAsEvent);
}

void OVBroadcastManager::setAudioDelegate(Weak<OVBroadcastAudioDelegate> delegate) {
    audioDelegate_ = std::move(delegate);
    listen(*this, connection().audio, &IRoutine::SetAudioEvent);
}

void OVBroadcastManager::setVideoDelegate(Weak<OVBroadcastVideoDelegate> delegate) {
    videoDelegate_ = std::move(delegate);
    listen(*this, connection().video, &IRoutine::SetVideoEvent);
}

void OVBroadcastManager::setDocumentDelegate(Weak<OVBroadcastDocumentDelegate> delegate) {
    documentDelegate_ = std::move(delegate);
    listen(*this, connection().documents, &IRoutine::SetDocEvent);
}

void OVBroadcastManager::setChatDelegate(Weak<OVBroadcastChatDelegate> delegate) {
    chatDelegate_ = std::move(delegate);
    listen(*this, connection().chat, &IRoutine::SetChatEvent);
}

void OVBroadcastManager::setQaDelegate(Weak<OVBroadcastQaDelegate> delegate) {
    qaDelegate_ = std::move(delegate);
    listen(*this, connection().qa, &IRoutine::SetQaEvent);
}

void OVBroadcastManager::setInvestigationDelegate(Weak<OVBroadcastInvestigationDelegate> delegate) {
    investigationDelegate_ = std::move(delegate);
    listen(*this, connection().investigation, &IRoutine::SetVoteEvent);
}

bool OVBroadcastManager::connectBroadcastWithConnectInfo(const OVConnectInfo& info) {
    if (info.domain.isNull()) {
        facadeLog("Domain is nil");
        return false;
    }
    if (info.webcastID.isEmpty() && info.roomNumber.isEmpty()) {
        facadeLog("roomNumber or webcastID mustn't be nil");
        return false;
    }

    // A late answer for the class that was left would take this one's delegates into it.
    const unsigned number = ++connects_;
    const auto helper = std::make_shared<OVBroadcastInitHelper>(info);
    helper->didReceiveResult = [this, number](const QString& launchText) {
        if (number != connects_) return;
        facadeLog("Fetching connecting params succeeded");
        if (!connectBroadcastWithKeyValueString(launchText))
            facadeLog("connectBroadcastWithKeyValueString return NO");
    };
    helper->didFailwithError = [this, number](OVBroadcastConnectResult result) {
        if (number != connects_) return;
        facadeLog(QString::number(int(result)));
        if (broadcastDelegate_) broadcastDelegate_->didReceiveBroadcastConnectResult(*this, result);
    };
    if (info.webcastID.isEmpty()) {
        facadeLog("Using roomNumber");
        helper->fetchBroadcastInitParamWithRoomNumber(info.roomNumber);
    } else {
        facadeLog("Using webcastID");
        helper->fetchBroadcastInitParamWithWebcastID(info.webcastID);
    }
    return true;
}

bool OVBroadcastManager::connectBroadcastWithKeyValueString(const QString& launchText) {
    facadeLog();
    connection();
    return routine()->ConnectWithKeyValue(launchText.toStdString());
}

bool OVBroadcastManager::connectBroadcastWithLaunchCode(const QString& launchCode) {
    facadeLog();
    connection();
    return routine()->ConnectWithLaunchCode(launchCode.toStdString());
}

void OVBroadcastManager::invalidate() {
    facadeLog();
    connection_.reset();
    pulse_->fade();
}

void OVBroadcastManager::startHeartBeating() { pulse_->start(); }

void OVBroadcastManager::heartBeat() { RoutineHeartBeat(); }

void OVBroadcastManager::setLogLevel(qint64 level) {
    if (level >= 0 && level <= 3) RoutineSetLogLevel(int(level));
}

void OVBroadcastManager::redirectLogToFile() {
    OVDiagnosisInfo::shareInstance().redirectNSlogToDocumentFolder();
}
