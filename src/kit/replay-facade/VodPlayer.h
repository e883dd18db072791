#pragma once

#include <QRectF>
#include <memory>

#include "kit/replay-facade/VodPlayDelegate.h"
#include "kit/replay-facade/documents/OVVodDocSwfView.h"
#include "kit/replay-facade/documents/VodCreateDoc.h"
#include "kit/replay-facade/items/downItem.h"
#include "kit/replay-facade/player/VodGLView.h"
#include "kit/replay/interface/IOfflinePlayer.h"
#include "platform/core/Weak.h"

class HYOpenALHelper;

/// Plays a recorded class, from the service or from its download: the sound aloud, video and pages
/// in the views that it is given or makes itself. Views and delegate are held weakly.
///
/// The process has one core player, which all of these share: a play ends any other, and so does
/// every VodPlayer that goes.
///
/// A program links kit-replay-facade and includes this header, VodDownLoader.h, which finds the
/// item to play, and items/VodManage.h, which lists the known ones. What these include is public,
/// too; the rest is the kit's own. The window for the views is in platform/view/base/Window.h.
/// Delegates and views are platform::Living, and {} takes them away.
class VodPlayer : public platform::Living, private IOfflinePlayerSink {
public:
    enum class DocType { None, Picture, Swf };

    VodPlayer();
    /// Makes its own views in that of a screen; stop() takes video and picture pages away again.
    VodPlayer(ui::View* carrier, const QRectF& videoFrame, const QRectF& docFrame,
              const downItem& item, platform::Weak<VodPlayDelegate> delegate);
    ~VodPlayer() override;

    // History that was asked for before one of these two is no longer reported.
    void setPlayItem(const downItem& item);
    void setDelegate(platform::Weak<VodPlayDelegate> delegate);
    const downItem& playItem() const { return playItem_; }
    VodPlayDelegate* delegate() const { return delegate_.get(); }

    platform::Weak<VodGLView> mVideoView;
    platform::Weak<OVVodDocSwfView> docSwfView;
    platform::Weak<ui::ImageView> msDocView; // for the pages that are pictures
    platform::Weak<ui::View> vodDocShowView; // with it, the player lays those two out inside it

    /// Plays from the start. The outcome is onInit. With `chat` the site's history is played along.
    void OnlinePlay(bool chat);
    void OfflinePlay(bool chat);
    void pause();
    void resume();
    void stop();
    /// 0, or the core's error: before onInit, and after stop() or onStop until the next play. Ends
    /// a pause. Behind the record's end an online play ends, and a download plays its last seconds.
    int seekTo(int position);
    /// 0 to 8: 1, 1.25, 1.5, 1.75, 2, 2.5, 3, 3.5 and 4 times. Each play begins at 1, and before
    /// onInit this does nothing.
    void SpeedPlay(int index);
    void closeVideo(bool close);
    /// While held, nothing is loaded from the service, in later plays too.
    void holdLoading(bool hold);
    void resetAudioPlayer();
    /// From a play or resume() until pause() or stop(): not after a seek that ended a pause, and
    /// still at the end of the record.
    bool isPlaying() const { return playing_; }
    static std::optional<QString> VodOnLinePlayPath(const QString& recordId); // made when missing
    /// The rows of a picture's plane without their padding, as many as are there.
    static QByteArray copyFrameData(QByteArrayView plane, int linesize, int width, int height);

    void getChatListWithPageIndex(int page);
    void getQaListWithPageIndex(int page);
    void getChatAndQalistAction(); // both again, each with its last page

    void setFullMode(bool full); // pages are stretched, not fitted
    void setDocFrame(const QRectF& frame);
    void setVideoFrame(const QRectF& frame);
    void addSubViewOnVideoView(ui::View* view);
    DocType docType() const { return docType_; }

private:
    void OnInit(int result, bool bHaveVideo, uint32_t dwTotalLength,
                std::span<const CDocumentPageInfo> pages, bool pageSource) override;
    void OnAudio(uint32_t timestamp, std::span<const uint8_t> data, uint16_t nLevel) override;
    void OnVideo(uint32_t timestamp, std::span<const uint8_t> data) override;
    void OnVideoParam(uint32_t timestamp, uint32_t dwHeight, uint32_t dwWidth,
                      bool bRealSize) override;
    void OnPageWithAnimations(uint32_t timestamp, std::span<const uint8_t> data, uint32_t dwPageW,
                              uint32_t dwPageH, const std::string& strAnimations) override;
    void OnAnimationStep(int step) override;
    void OnAnnotation(uint32_t timestamp, const std::string& strAnnoXML) override;
    void OnChat(const std::string& xml) override;
    void OnSeek(uint32_t timestamp) override;
    void OnBuffer(bool bBuffering) override;
    void OnStop() override;

    void endLastPlay();
    void play(const QString& record, const QString& cacheFolder, bool chat);
    void failToPlay(int result);
    void openSound();
    // False when the player has gone meanwhile.
    bool reportPosition(uint32_t timestamp);
    bool followTime(double timestamp);
    void requestEx(const QString& body);
    void report(const std::optional<VodHistoryPage>& history);

    void makeVideoView();
    void makeDocViews();
    void showPicturePage(const QByteArray& bytes, const QSizeF& pageSize);
    void setDocType(DocType type);
    void layOutDocViews();

    downItem playItem_;
    platform::Weak<VodPlayDelegate> delegate_;
    bool playing_ = false;
    unsigned playNumber_ = 0; // what was put off for one play isn't told in the next

    std::unique_ptr<HYOpenALHelper> mAudioPlay_;
    int audioCount_ = 0;
    uint32_t position_ = 0; // as last reported
    QSize videoSize_;
    bool videoStart_ = false;
    bool videoClosed_ = false;
    bool holdsLoading_ = false;

    VodCreateDoc docManage_;
    std::shared_ptr<QStringList> comingAnnos_; // of a picture page that is being decoded
    DocType docType_ = DocType::None;
    double currentPngRatio_ = 0;
    bool fullMode_ = false;

    platform::Weak<ui::View> carrier_;
    QRectF mVideoFrame_;

    int chatPageIndex_ = 0;
    int qaPageIndex_ = 0;
    unsigned listener_ = 0; // counts items and delegates
};
