#pragma once

#include "app/LXViewController.h"
#include "downloads/LXDownloadingItems.h"

/// A screen that shows downloads, and follows the queue while it is seen.
class CacheScreen : public LXViewController {
public:
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

protected:
    virtual void reloadData() = 0; // when it appears, and at each change of a status
    virtual void progressChanged() {}

    void showEmptyTips(bool isEmpty, ui::View* inView);
    void addEditButton(std::function<void()> onToggle); // "编辑", and "完成" while editing
    bool isEdit() const { return isEdit_; }
    void deleteItems(const QList<Download>& selected);

    LXDownloadingItems& store_ = LXDownloadingItems::downloadItemCenter();

private:
    bool isEdit_ = false;
};

/// Downloads with the same course or chapter, in the order in which they came first.
QList<QList<Download>> groupedBy(const QList<Download>& items, QString LXDownloadItem::*id);
