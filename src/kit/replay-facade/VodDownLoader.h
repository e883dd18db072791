#pragma once

#include <optional>

#include "kit/replay-facade/items/VodItem.h"
#include "kit/replay/interface/IDownloadService.h"
#include "platform/core/Weak.h"

/// Every call comes on the main thread, and may use or destroy the downloader.
class VodDownLoadDelegate {
public:
    /// A VodResult; the item is there with VodSuccess only.
    virtual void onAddItemResult(int /*result*/, const std::optional<downItem>&) {}
    virtual void onDLStart(const QString& /*id*/) {}
    virtual void onDLPosition(const QString& /*id*/, float /*percent*/) {}
    virtual void onDLFinish(const QString& /*id*/) {}
    virtual void onDLError(const QString& /*id*/, int /*status: always 0*/) {}
    virtual void onDLStop(const QString& /*id*/) {}

protected:
    ~VodDownLoadDelegate() = default;
};

/// Adds replays to the store, and downloads one of them at a time. A download that was stopped or
/// has failed goes on where it was when it is started again; one ends with its downloader.
class VodDownLoader : public platform::Living, private IDownloadSink {
public:
    static VodDownLoader& shareDownLoader();
    explicit VodDownLoader(platform::Weak<VodDownLoadDelegate> delegate = {});
    ~VodDownLoader() override;
    void setDelegate(platform::Weak<VodDownLoadDelegate> delegate) { delegate_ = delegate; }
    VodDownLoadDelegate* delegate() const { return delegate_.get(); }

    /// Asks the site and stores what it says. It downloads nothing, whatever the flag. A download
    /// that has finished is then waiting again, but its files stay and can be played.
    void addItem(const vodItem& login, int downFlag);
    bool addItemToDataBase(const downItem& item);

    /// With chatPost the chat history comes too. What can't start answers VodDownloadRefused.
    void download(const downItem& item, bool chatPost);
    void start(const QString& id, bool chatPost); // of a stored item
    void stop(const QString& id);
    bool deleteItem(const QString& id); // its folder and its row; stop it first

    bool isDownloading() const { return downService_; }
    const QString& currentDownloadId() const { return mCurrentDownloadId_; } // or the last
    static std::optional<QString> vodDownloadPath(const QString& id);        // made when missing

    static void setAutoDownloading(bool on);
    static bool isAutoDownloading();

private:
    void OnStatus(const std::string& recordId, int status) override;
    void OnProcess(const std::string& recordId, int percent) override;

    bool beginDownload(const downItem& item, bool chatPost);
    void endDownload(downItem::State state);
    void receviceMsg(int result, const std::optional<downItem>& item) const;

    platform::Weak<VodDownLoadDelegate> delegate_;
    IDownloadService* downService_ = nullptr;
    QString mCurrentDownloadId_;
};
