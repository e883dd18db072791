/*
 * Ties a screen to the download queue for as long as it is seen, and offers its subclasses
 * editing, deleting and an empty state. Signals of the app delegate end in reloadData() or
 * progressChanged(), which subclasses fill in.
 */
#include "video/cache/CacheScreen.h"

#include "downloads/VideoDownload.h"
#include "platform/view/screens/Dialogs.h"
#include "video/VideoLook.h"

void CacheScreen::viewWillAppear(bool animated) {
    LXViewController::viewWillAppear(animated);
    // Catches up with what changed while the screen was out of sight and not connected.
    reloadData();
    auto& delegate = AppDelegate::shared();
    delegate.downloadInfoDic.changed.connect(this, [this](const DownloadInfo&) { reloadData(); });
    delegate.downloadProgress.changed.connect(this, [this](float) { progressChanged(); });
}

void CacheScreen::viewWillDisappear(bool animated) {
    LXViewController::viewWillDisappear(animated);
    store_.saveCacheData();
    // Undoes the connections made on appearing, which would otherwise add up with each visit.
    AppDelegate::shared().downloadInfoDic.changed.disconnect(this);
    AppDelegate::shared().downloadProgress.changed.disconnect(this);
}

void CacheScreen::showEmptyTips(bool isEmpty, ui::View* inView) {
    if (isEmpty) showTipsViewWithType(Tips::Empty, inView);
    else removeTipsView();
}

void CacheScreen::addEditButton(std::function<void()> onToggle) {
    auto* button = plain::newBarItem("编辑", {}, {.fontSize = 14, .color = video::actionBlue});
    button->onTap = [this, button, onToggle = std::move(onToggle)] {
        isEdit_ = !isEdit_;
        button->setTitle(isEdit_ ? "完成" : "编辑");
        onToggle();
    };
    setRightItems({button});
}

void CacheScreen::deleteItems(const QList<Download>& selected) {
    if (selected.isEmpty()) return ui::toast("您还没有选择要删除的视频");
    VideoDownload::shared().removeItems(selected);
}

QList<QList<Download>> groupedBy(const QList<Download>& items, QString LXDownloadItem::*id) {
    // Both lists grow together, so an id and its group share an index. Courses B, A, B give two
    // groups, B with two items and then A with one.
    QStringList ids;
    QList<QList<Download>> groups;
    for (const auto& item : items) {
        if (!ids.contains((*item).*id)) {
            ids << (*item).*id;
            groups.emplace_back();
        }
        groups[ids.indexOf((*item).*id)] << item;
    }
    return groups;
}
