/*
 * Turns requests to play into a fresh core player, and what that core reports into sound, pages
 * and delegate calls. OnlinePlay() and OfflinePlay() end the last play, choose the record and meet
 * in play(), which makes the core and passes this object as its sink; the core answers through the
 * On... methods. The core pointer is shared by the whole process and may be null at nearly any
 * moment, so it is tested before use. A delegate may destroy the player in any call, so calls to
 * it come last or are followed by a check of life().
 */
#include "kit/replay-facade/VodPlayer.h"

#include <QDir>

#include "kit/base/core/ResultCodes.h"
#include "kit/facade-base/RgbPicture.h"
#include "kit/replay-facade/VodEvnManage.h"
#include "kit/replay-facade/documents/VodAnnoXMLParseOperation.h"
#include "kit/replay-facade/items/RecordFolders.h"
#include "kit/replay-facade/player/HYOpenALHelper.h"
#include "kit/replay/ReplayCore.h"
#include "platform/core/Files.h"
#include "platform/net/HttpClient.h"

namespace {

constexpr int blocksForPosition = 11;

// The one core player. It keeps the cache folder and the chat address that it was made with, so
// each play has a new one.
IOfflinePlayer* core = nullptr;

// The pointer is cleared before the core goes, so whatever runs meanwhile finds none. Without a
// core the online folder is left alone too.
void destroyCore() {
    if (!std::exchange(core, nullptr)) return;
    DestroyOfflinePlayer();
    QDir(onlineFolder()).removeRecursively(); // the core empties its cache before each play
}

std::vector<VodDocInfo> docInfosOf(std::span<const CDocumentPageInfo> documents) {
    std::vector<VodDocInfo> infos;
    for (const auto& document : documents) {
        auto& info = infos.emplace_back();
        info.docName = QString::fromStdString(document.docName);
        for (const auto& page : document.pages)
            info.pages.push_back({QString::fromStdString(page.title), page.timestamp});
    }
    return infos;
}

} // namespace

VodPlayer::VodPlayer() {
    Heartbeat::kitsWillShutDown().connect(this, [this] {
        resetAudioPlayer();
        destroyCore();
    });
}

VodPlayer::~VodPlayer() { destroyCore(); }

// A running play isn't touched: the new item counts from the next play and the next history
// request.
void VodPlayer::setPlayItem(const downItem& item) {
    playItem_ = item;
    ++listener_;
}

void VodPlayer::setDelegate(platform::Weak<VodPlayDelegate> delegate) {
    delegate_ = delegate;
    ++listener_;
}

std::optional<QString> VodPlayer::VodOnLinePlayPath(const QString& recordId) {
    return madeRecordFolder(onlineFolder(), recordId);
}

void VodPlayer::OnlinePlay(bool chat) {
    // Must come before the cache folder is made: destroying the old core removes the whole online
    // folder, and the new one would go with it.
    endLastPlay();
    const auto cacheFolder = VodOnLinePlayPath(playItem_.strDownloadID);
    if (!cacheFolder) return failToPlay(RESULT_INVALID_ARGUMENT);
    play(playItem_.strURL, *cacheFolder, chat);
}

void VodPlayer::OfflinePlay(bool chat) {
    endLastPlay();
    auto folder = recordFolder(downloadsFolder(), playItem_.strDownloadID);
    if (!folder) return failToPlay(RESULT_INVALID_ARGUMENT);
    // Early versions downloaded into the caches.
    if (!QDir(*folder).exists())
        folder = recordFolder(platform::cachesFolder(), playItem_.strDownloadID);
    play(*folder + "/" + recordIndexName, {}, chat);
}

void VodPlayer::endLastPlay() {
    // stop() would also take views from the carrier. A play that was paused or has failed skips
    // it, so the lines below do their part in either case.
    if (playing_) stop();
    ++playNumber_;
    comingAnnos_.reset();
    resetAudioPlayer();
    destroyCore();
}

void VodPlayer::play(const QString& record, const QString& cacheFolder, bool chat) {
    VodEvnManage::shareManage().setVodEvn();
    // The cache folder alone tells the two kinds of play apart: OfflinePlay() passes none.
    const bool online = !cacheFolder.isEmpty();
    const auto site = uint64_t(playItem_.llSiteID);
    const auto user = uint64_t(playItem_.llUserID);
    const std::string chatUrl = chat ? playItem_.channelUrl().toStdString() : "";
    core = online ? CreateOnlinePlayer(site, user, cacheFolder.toStdString(), chatUrl)
                  : CreateOfflinePlayer(site, user, chatUrl);
    if (!core) return failToPlay(RESULT_FAILURE);
    // Both settings outlive a core, so each new one is given them before it plays.
    core->CloseVideo(videoClosed_);
    core->HoldLoading(holdsLoading_);
    openSound(); // which takes a moment, and the first words would be late

    // For a record on disk the delegate hears onInit inside this call.
    playing_ = true;
    // The delegate may act inside Play(): destroy this player, stop it or start another play. If
    // the first play has number 1 and onInit starts a second, stop() and endLastPlay() bring the
    // number to 3, and the first result is no longer told. playing_ is already false if OnInit()
    // has reported a failure, which so isn't told twice. life() is tested first, as the other
    // tests read members.
    const auto alive = life();
    const unsigned number = playNumber_;
    const int result = core->Play(record.toStdString(), this, true,
                                  online ? playItem_.strDownloadID.toStdString() : "",
                                  online ? playItem_.tid.toStdString() : "");
    if (result != RESULT_OK && !alive.expired() && number == playNumber_ && playing_)
        failToPlay(result);
}

// The failure is told later, after the call that caused it has returned, and takes the same way
// through OnInit() as one from the core. A stop() or a new play before then raises the number and
// drops it.
void VodPlayer::failToPlay(int result) {
    playing_ = false;
    platform::later(this, [this, result, number = playNumber_] {
        if (number == playNumber_) OnInit(result, false, 0, {}, true);
    });
}

void VodPlayer::pause() {
    if (!core) return;
    core->Pause();
    playing_ = false;
}

void VodPlayer::resume() {
    if (!core) return;
    core->Resume();
    playing_ = true;
}

void VodPlayer::stop() {
    // Drops a failure that is still waiting to be told, and tells play() that its result is out of
    // date.
    ++playNumber_;
    playing_ = false;
    comingAnnos_.reset();
    resetAudioPlayer();
    if (core) core->Stop();
    // Without a carrier the views are the screen's and stay. With one, the next video picture or
    // picture page makes them anew.
    if (!carrier_) return;
    if (auto* view = std::exchange(mVideoView, {}).get()) view->removeFromSuperview();
    if (auto* view = std::exchange(msDocView, {}).get()) view->removeFromSuperview();
}

int VodPlayer::seekTo(int position) {
    // Negative positions would become huge ones when made unsigned; -500 seeks to 0.
    return core ? core->Seek1(uint32_t(std::max(position, 0))) : RESULT_FAILURE;
}

void VodPlayer::SpeedPlay(int index) {
    if (core && index >= 0 && index <= 8) core->SpeedPlay(index);
}

void VodPlayer::closeVideo(bool close) {
    if (core) core->CloseVideo(videoClosed_ = close);
}

void VodPlayer::holdLoading(bool hold) {
    // Kept even without a core, as play() hands it to the next one.
    holdsLoading_ = hold;
    if (core) core->HoldLoading(hold);
}

void VodPlayer::openSound() {
    // OnAudio() asks with every block, since the public resetAudioPlayer() may have let the sound
    // go during a play.
    if (mAudioPlay_) return;
    mAudioPlay_ = std::make_unique<HYOpenALHelper>();
    mAudioPlay_->initOpenAL();
}

void VodPlayer::resetAudioPlayer() { mAudioPlay_.reset(); }

void VodPlayer::OnInit(int result, bool bHaveVideo, uint32_t dwTotalLength,
                       std::span<const CDocumentPageInfo> pages, bool) {
    videoStart_ = false;
    position_ = 0;
    if (result != RESULT_OK) {
        playing_ = false;
        resetAudioPlayer();
    }
    if (delegate_) delegate_->onInit(result, bHaveVideo, int(dwTotalLength), docInfosOf(pages));
}

// Callers must not touch a member once this has returned false. Position 0 isn't told to the
// delegate, nor one above 2147483647, which is negative as an int; both are still kept in
// position_.
bool VodPlayer::reportPosition(uint32_t timestamp) {
    const auto alive = life();
    position_ = timestamp;
    if (delegate_ && int(timestamp) > 0) delegate_->onPosition(int(timestamp));
    return !alive.expired();
}

/// Without sound and pictures, what happens in the class tells the time.
bool VodPlayer::followTime(double timestamp) {
    // Time only moves forward here: after sound at 12500, a page at 12000 reports nothing and the
    // answer is still true. The range is tested before the cast, because a chat time is a double
    // out of the XML and may not fit.
    const bool isLater = timestamp > position_ && timestamp <= UINT32_MAX;
    return !isLater || reportPosition(uint32_t(timestamp));
}

void VodPlayer::OnAudio(uint32_t timestamp, std::span<const uint8_t> data, uint16_t nLevel) {
    openSound();
    mAudioPlay_->insertPCMDataToQueue(data);

    // The count starts at 0 and restarts at 1, so the first report comes with the 12th block and
    // the next ones with every 11th after it.
    const bool tellsPosition = audioCount_ >= blocksForPosition;
    audioCount_ = tellsPosition ? 1 : audioCount_ + 1;
    if (tellsPosition && !reportPosition(timestamp)) return;
    if (delegate_) delegate_->onAudioLevel(nLevel);
}

void VodPlayer::OnVideoParam(uint32_t, uint32_t dwHeight, uint32_t dwWidth, bool bRealSize) {
    if (bRealSize) videoSize_ = {int(dwWidth), int(dwHeight)};
    // The next picture counts as a first one again, and onVideoStart() follows it.
    videoStart_ = false;
    if (videoSize_.isEmpty() && mVideoView) mVideoView->movieASImageView()->showPicture(QImage());
}

void VodPlayer::OnVideo(uint32_t timestamp, std::span<const uint8_t> data) {
    if (!mVideoView) makeVideoView();
    if (mVideoView) mVideoView->renderAsVideoByImage(rgbPicture(data, videoSize_));
    // The flag is read and set before the position is reported, as the player may be gone
    // afterwards. In the condition below reportPosition() stands first, because it has to run for
    // every picture.
    const bool isFirst = !std::exchange(videoStart_, true);
    if (reportPosition(timestamp) && isFirst && delegate_) delegate_->onVideoStart();
}

void VodPlayer::OnPageWithAnimations(uint32_t timestamp, std::span<const uint8_t> data,
                                     uint32_t dwPageW, uint32_t dwPageH,
                                     const std::string& strAnimations) {
    const QByteArray bytes(reinterpret_cast<const char*>(data.data()), std::ssize(data));
    // A new page of either kind overtakes a picture page that is still being decoded, and drops
    // the annotations that wait for it.
    comingAnnos_.reset();
    // These bytes open a compressed SWF file; whatever starts otherwise is taken for a picture.
    if (bytes.startsWith("CWS")) {
        setDocType(DocType::Swf);
        if (docSwfView)
            docSwfView->drawPage(bytes, dwPageW, dwPageH, QString::fromStdString(strAnimations));
    } else {
        showPicturePage(bytes, QSizeF(dwPageW, dwPageH));
    }
    if (followTime(timestamp) && delegate_) delegate_->onPage(int(timestamp));
}

void VodPlayer::OnAnimationStep(int step) {
    if (docSwfView && docType_ == DocType::Swf) docSwfView->vodGoToAnimationStep(step);
}

// Annotations and chat items are small, and are read at once: so none overtakes another or its
// page.
void VodPlayer::OnAnnotation(uint32_t timestamp, const std::string& strAnnoXML) {
    const auto xml = QByteArray::fromStdString(strAnnoXML);
    // Tested first, because docType_ still names the old page while a picture is decoded. If an
    // SWF page is showing, its annotations would otherwise get those of the picture to come.
    if (comingAnnos_) comingAnnos_->append(QString::fromUtf8(xml));
    else if (docType_ == DocType::Picture) docManage_.addAnnotaion(QString::fromUtf8(xml));
    else if (docType_ == DocType::Swf && docSwfView)
        docSwfView->vodDrawAnnos(VodAnnoXMLParseOperation(xml).main());
    followTime(timestamp);
}

void VodPlayer::OnChat(const std::string& xml) {
    const auto chats = parseChatXML(QByteArray::fromStdString(xml));
    // Chat times are in seconds: 12.5 becomes 12500. The first item speaks for the whole batch.
    if (!chats.empty() && !followTime(chats.front().timestamp * 1000.0)) return;
    if (delegate_) delegate_->OnChat(chats);
}

void VodPlayer::OnSeek(uint32_t timestamp) {
    if (mAudioPlay_) mAudioPlay_->stop(); // the sound that waits is from before the seek
    // Set directly, since followTime() refuses to go back. After a seek from 60000 to 20000, a
    // page at 25000 moves the position again.
    position_ = timestamp;
    if (delegate_) delegate_->onSeek(int(timestamp));
}

void VodPlayer::OnBuffer(bool bBuffering) {
    if (delegate_) delegate_->OnBuffer(bBuffering);
}

void VodPlayer::OnStop() {
    resetAudioPlayer();
    videoStart_ = false;
    if (delegate_) delegate_->onStop();
}

void VodPlayer::getChatListWithPageIndex(int page) {
    // The page is noted before the answer comes, so getChatAndQalistAction() repeats it even when
    // this request fails.
    requestEx(chatListContent(playItem_, chatPageIndex_ = page));
}

void VodPlayer::getQaListWithPageIndex(int page) {
    requestEx(QaListContent(playItem_, qaPageIndex_ = page));
}

void VodPlayer::getChatAndQalistAction() {
    getChatListWithPageIndex(chatPageIndex_);
    getQaListWithPageIndex(qaPageIndex_);
}

void VodPlayer::requestEx(const QString& body) {
    // Without a domain nothing is sent, and the delegate hears no failure either.
    if (playItem_.mDomain.isEmpty()) return;
    platform::HttpClient::shared().send(
        {.method = platform::HttpRequest::Method::Post,
         .url = playItem_.channelUrl(),
         .body = body.toUtf8(),
         .bodyType = "text/xml",
         .mayRepeat = true},
        weakly(this, [this, listener = listener_](const platform::HttpAnswer& answer) {
            // The number was copied when the request was sent; a new item or delegate since then
            // makes the answer stale.
            if (listener != listener_) return;
            report(answer.ok ? readHistoryPage(QString::fromUtf8(answer.body)) : std::nullopt);
        }));
}

void VodPlayer::report(const std::optional<VodHistoryPage>& history) {
    const auto delegate = delegate_; // the player may go with the first call
    if (!delegate) return;
    if (!history) return delegate->vodRecListFailed();
    if (history->questions)
        delegate->vodRecQaList(*history->questions, history->more, history->page);
    // The delegate is held weakly and is tested again, as it may have gone while it was told the
    // questions.
    if (history->chats && delegate)
        delegate->vodRecChatList(*history->chats, history->more, history->page);
}
