#include "platform/partners/LocalLessonHost.h"

#include <QMessageAuthenticationCode>

#include "platform/net/FileDownload.h"
#include "platform/partners/PartnerRequest.h"

namespace platform {
namespace {

/// The key itself is never sent.
Fields signedFields(const LessonHost::Account& account, const QString& videoId) {
    const auto signature = QMessageAuthenticationCode::hash(videoId.toUtf8(), account.key.toUtf8(),
                                                            QCryptographicHash::Sha256);
    return {{"account", account.id}, {"video", videoId}, {"sign", signature.toHex()}};
}

class Downloader : public LessonDownloader, public Living {
public:
    Downloader(const QString& url, const QString& path) : file_(url, path) {
        file_.progressed.connect(this, [this] {
            const auto total = remoteFileSize();
            progressed(total ? double(file_.received()) / double(total) : 0, file_.received());
        });
        file_.finished.connect(this, [this] { finished(); });
        file_.failed.connect(this, [this](bool isDiskFull) { failed(isDiskFull); });
    }

    void setTimeout(std::chrono::seconds withoutData) override { file_.setTimeout(withoutData); }
    void start() override { file_.start(); }
    void pause() override { file_.pause(); }
    void cancel() override { file_.cancel(); }
    qint64 remoteFileSize() const override { return std::max<qint64>(file_.total(), 0); }

private:
    FileDownload file_;
};

} // namespace

LessonHost::Request LocalLessonHost::requestPlayInfo(const Account& account, const QString& videoId,
                                                     std::chrono::seconds timeout,
                                                     std::function<void(const PlayInfo&)> done) {
    const auto tell = [done = std::move(done)](const QVariantMap& answer) {
        done(answer.isEmpty() ? PlayInfo() : answer);
    };
    const auto id = askPartner("lesson/info", signedFields(account, videoId), tell, timeout);
    return {this, [id](const void*) { HttpClient::shared().cancel(id); }};
}

std::unique_ptr<LessonDownloader> LocalLessonHost::downloader(const Account& account,
                                                              const QString& videoId,
                                                              const QString& path) {
    const auto query = QString::fromLatin1(encodeFields(signedFields(account, videoId)));
    return std::make_unique<Downloader>(partnerAddress("lesson/download?") + query, path);
}

} // namespace platform
