/*
 * Makes, places and fills the views of the player. With a carrier the player makes them itself;
 * otherwise it uses those that a screen has put into the public members, so each is tested before
 * use. A picture page is decoded on a background queue and comes back to showPicturePage()'s
 * second half, which shows it, lays it out and then adds the annotations that came meanwhile.
 */
#include "kit/replay-facade/VodPlayer.h"

#include <QBuffer>
#include <QImageReader>

#include "platform/core/Clock.h"

VodPlayer::VodPlayer(ui::View* carrier, const QRectF& videoFrame, const QRectF& docFrame,
                     const downItem& item, platform::Weak<VodPlayDelegate> delegate)
    : VodPlayer() {
    playItem_ = item;
    delegate_ = delegate;
    carrier_ = carrier;
    mVideoFrame_ = videoFrame;
    mVideoView = carrier->add<VodGLView>(videoFrame);
    // Comes after carrier_ is set, since it makes the page views there. They go to the back, so
    // the video lies above them.
    setDocFrame(docFrame);
}

void VodPlayer::setVideoFrame(const QRectF& frame) {
    mVideoFrame_ = frame;
    if (mVideoView) mVideoView->setFrame(frame);
    else makeVideoView();
}

void VodPlayer::makeVideoView() {
    if (!carrier_) return;
    mVideoView = carrier_->add<VodGLView>(mVideoFrame_);
    carrier_->sendSubviewToBack(mVideoView.get());
}

void VodPlayer::addSubViewOnVideoView(ui::View* view) {
    if (mVideoView && view) mVideoView->addSubview(view);
}

QByteArray VodPlayer::copyFrameData(QByteArrayView plane, int linesize, int width, int height) {
    // A row counts only if all its visible bytes are there, but the last needs no padding. With
    // linesize 8, width 6 and height 2, a plane of 14 bytes gives 12, and one of 13 gives only the
    // first 6. A width or linesize of 0 or less gives nothing.
    const qsizetype row = std::min(linesize, width);
    QByteArray packed;
    for (qsizetype y = 0; row > 0 && y < height && y * linesize + row <= plane.size(); ++y)
        packed += plane.sliced(y * linesize, row);
    return packed;
}

void VodPlayer::setDocFrame(const QRectF& frame) {
    if (carrier_ && !docSwfView) makeDocViews();
    if (vodDocShowView) vodDocShowView->setFrame(frame);
    layOutDocViews();
}

void VodPlayer::makeDocViews() {
    vodDocShowView = carrier_->add<ui::View>();
    carrier_->sendSubviewToBack(vodDocShowView.get());
    docSwfView = vodDocShowView->add<OVVodDocSwfView>();
}

void VodPlayer::setFullMode(bool full) {
    fullMode_ = full;
    if (docSwfView) docSwfView->setFullMode(full);
    layOutDocViews();
}

void VodPlayer::layOutDocViews() {
    if (!vodDocShowView) return;
    const QRectF room = vodDocShowView->bounds();
    if (docSwfView) docSwfView->setFrame(room);
    if (!msDocView) return;
    msDocView->setSize(fullMode_ ? room.size() : fittedSize(room.size(), currentPngRatio_));
    msDocView->setCenter(room.center());
}

void VodPlayer::setDocType(DocType type) {
    docType_ = type;
    // Made with the first picture page, and again with the next one after stop() has taken it
    // away.
    if (type == DocType::Picture && !msDocView && carrier_ && vodDocShowView)
        msDocView = vodDocShowView->add<ui::ImageView>();
    if (!msDocView) return;
    // The last page of the other kind would cover the new one, or show around it.
    msDocView->setHidden(type != DocType::Picture);
    if (docSwfView) docSwfView->setHidden(type == DocType::Picture);
}

/// The page is decoded in the background. Until then the last one stays, and annotations wait.
void VodPlayer::showPicturePage(const QByteArray& bytes, const QSizeF& pageSize) {
    // The list is also the page's ticket. Only the player owns it, so once another page or the end
    // of the play resets it, the weak pointers below expire and the page is given up.
    comingAnnos_ = std::make_shared<QStringList>();
    const std::weak_ptr coming = comingAnnos_; // until another page comes, or the play ends
    const auto decoded = std::make_shared<ui::DecodedPicture>();
    const auto decode = [bytes, coming, decoded] {
        // Spares the work for a page that was overtaken in the queue. This part runs off the main
        // thread and uses only its own copies, nothing of the player.
        if (coming.expired()) return;
        QBuffer file;
        file.setData(bytes);
        *decoded = ui::decodePicture(file, {1500, 1500}); // more than a phone shows
    };
    const auto show = [this, coming, decoded, pageSize] {
        // Keeps the list alive past the reset below, after which new annotations go straight to
        // the page.
        const auto annos = coming.lock();
        if (!annos) return;
        comingAnnos_.reset();
        setDocType(DocType::Picture);
        const auto& [picture, size] = *decoded;
        // A page that can't be decoded leaves the last ratio as it was.
        if (!picture.isNull()) currentPngRatio_ = double(size.width()) / size.height();
        layOutDocViews();
        docManage_.setMShowDocView(msDocView);
        docManage_.addDocInfo(pageSize.isEmpty() ? QSizeF(size) : pageSize, picture);
        // Only after addDocInfo(), so that they land on the new page, in the order in which they
        // came.
        for (const auto& anno : *annos) docManage_.addAnnotaion(anno);
    };
    QBuffer file;
    file.setData(bytes);
    const QSize size = QImageReader(&file).size();
    // 4000 by 4000 still takes the usual queue, 5000 by 4000 the other, where it doesn't hold up
    // the pages behind it. The product is 64 bits wide, as the sides come from the file. An
    // unknown size is -1 by -1 and counts as small.
    const bool isHuge = qint64(size.width()) * size.height() > 16'000'000; // the next may overtake
    platform::onQueue(isHuge ? "huge replay pages" : "replay pages", decode, weakly(this, show));
}
