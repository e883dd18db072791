/*
 * Downloads records one at a time and keeps the store in step. addItem stores what
 * VodItem::initVod makes of a login; start and download then create a service that writes into the
 * record's folder and reports through OnStatus and OnProcess, which update the store before they
 * tell the delegate. downService_ is held while a download runs, and endDownload is where it is
 * given up.
 */
#include "kit/replay-facade/VodDownLoader.h"

#include <QDir>

#include "kit/replay-facade/VodEvnManage.h"
#include "kit/replay-facade/items/RecordFolders.h"
#include "kit/replay-facade/items/VodDataBase.h"
#include "kit/replay/ReplayCore.h"
#include "platform/core/Device.h"
#include "platform/core/Files.h"

namespace {

constexpr auto notAutomatic = "autodownload"; // the opposite is stored, so that it is on at first

VodDataBase& store() { return VodDataBase::shareMyDdataBase(); }

} // namespace

VodDownLoader& VodDownLoader::shareDownLoader() {
    static VodDownLoader shared;
    return shared;
}

VodDownLoader::VodDownLoader(platform::Weak<VodDownLoadDelegate> delegate) : delegate_(delegate) {
    // Ends a running download as stopped, but without onDLStop, which only stop sends.
    const auto end = [this] { endDownload(downItem::Stopped); };
    platform::Lifecycle::shared().willTerminate.connect(this, end);
    Heartbeat::kitsWillShutDown().connect(this, end);
}

// The service reports to this object, so it has to be destroyed first.
VodDownLoader::~VodDownLoader() { endDownload(downItem::Stopped); }

void VodDownLoader::addItem(const vodItem& login, int downFlag) {
    // The answer may come when this object is gone. The item is stored even then, as store()
    // doesn't need it; receviceMsg does, so life is checked before.
    VodItem::initVod(login, [this, life = life(), downFlag](int result, downItem item) {
        item.downFlag = downFlag;
        if (result == VodSuccess) store().insertVodItem(item);
        if (life.expired()) return;
        receviceMsg(result, result == VodSuccess ? std::optional(item) : std::nullopt);
    });
}

bool VodDownLoader::addItemToDataBase(const downItem& item) { return store().insertVodItem(item); }

void VodDownLoader::receviceMsg(int result, const std::optional<downItem>& item) const {
    if (delegate_) delegate_->onAddItemResult(result, item);
}

void VodDownLoader::start(const QString& id, bool chatPost) {
    // For an unknown id nothing happens, and the delegate isn't told.
    if (const auto item = store().searchVodItem(id)) download(*item, chatPost);
}

void VodDownLoader::download(const downItem& item, bool chatPost) {
    // A second download is refused, not queued, and the running one goes on.
    if (isDownloading() || !beginDownload(item, chatPost)) receviceMsg(VodDownloadRefused, {});
}

bool VodDownLoader::beginDownload(const downItem& item, bool chatPost) {
    const auto folder = vodDownloadPath(item.strDownloadID);
    if (!folder) return false;
    VodEvnManage::shareManage().setVodEvn();
    auto* service = CreateRecordDownload(
        uint64_t(item.llSiteID), uint64_t(item.llUserID), item.strUserName.toStdString(),
        item.strAlbAddress.toStdString(), chatPost ? item.channelUrl().toStdString() : "");
    if (!service) return false;

    const QString saveFile = *folder + "/" + recordIndexName;
    if (service->Downlod(item.strURL.toStdString(), saveFile.toStdString(),
                         item.strDownloadID.toStdString(), this) != 0) {
        DestroyRecordDownload(service);
        return false;
    }
    // Set only once the start has succeeded; the returns above leave no service behind and both
    // members as they were.
    downService_ = service;
    mCurrentDownloadId_ = item.strDownloadID;
    return true;
}

void VodDownLoader::endDownload(downItem::State state) {
    if (!downService_) return;
    // The pointer is cleared before the service is destroyed, so a further call returns at the
    // check above and the first state stands.
    DestroyRecordDownload(std::exchange(downService_, nullptr));
    store().updataVodState(mCurrentDownloadId_, state);
}

void VodDownLoader::stop(const QString& id) {
    if (!isDownloading() || id != mCurrentDownloadId_) return;
    endDownload(downItem::Stopped);
    if (delegate_) delegate_->onDLStop(QString(id));
}

void VodDownLoader::OnStatus(const std::string& recordId, int status) {
    // Converted first, so that nothing below reads recordId after endDownload has destroyed the
    // service.
    const auto id = QString::fromStdString(recordId);
    if (status == Started) {
        store().updataVodState(id, downItem::Downloading);
        if (delegate_) delegate_->onDLStart(id);
    } else if (status == Finished) {
        endDownload(downItem::Finished);
        if (delegate_) delegate_->onDLFinish(id);
    } else if (status == Failed) {
        endDownload(downItem::Failed); // first, so that the delegate can start the next
        if (delegate_) delegate_->onDLError(id, 0);
    }
}

void VodDownLoader::OnProcess(const std::string& recordId, int percent) {
    const auto id = QString::fromStdString(recordId);
    store().updataVodDownLoadSize(id, QString::number(percent));
    if (delegate_) delegate_->onDLPosition(id, float(percent));
}

bool VodDownLoader::deleteItem(const QString& id) {
    const auto folder = recordFolder(downloadsFolder(), id);
    // Without a folder the store's entry stays as well. Otherwise the files go first, and the
    // result tells only about the entry.
    if (!folder) return false;
    QDir(*folder).removeRecursively();
    return store().deleteVod(id);
}

std::optional<QString> VodDownLoader::vodDownloadPath(const QString& id) {
    return madeRecordFolder(downloadsFolder(), id);
}

void VodDownLoader::setAutoDownloading(bool on) { platform::UserDefaults::set(notAutomatic, !on); }

bool VodDownLoader::isAutoDownloading() { return !platform::UserDefaults::boolValue(notAutomatic); }
