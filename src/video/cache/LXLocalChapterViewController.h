/*
 * Declares a table screen tied to one course for its whole life, as courseID_ is const. Sections
 * and rows are read from chapters_, while the marks are kept apart in selected_, so rebuilding the
 * one doesn't disturb the other.
 */
#pragma once

#include <QSet>

#include "platform/view/scroll/TableView.h"
#include "video/cache/CacheScreen.h"

/// The downloaded lessons of one course by chapter, to be watched and deleted.
class LXLocalChapterViewController : public CacheScreen,
                                     private ui::TableDataSource,
                                     private ui::TableDelegate {
public:
    explicit LXLocalChapterViewController(QString courseID) : courseID_(std::move(courseID)) {}

    void viewDidLoad() override;

private:
    void reloadData() override;
    // Asks the store at each call, whereas chapters_ shows the state of the last reload.
    QList<Download> lessons() const;

    void startEdit();
    void selectAllItem();
    void select(const QString& videoId, bool isSelected);
    void showSelectTitle();
    void deleteItem();

    int numberOfSections(ui::TableView&) override { return int(chapters_.size()); }
    int numberOfRows(ui::TableView&, int section) override {
        return int(chapters_[section].size());
    }
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override;
    ui::View* viewForHeader(ui::TableView& table, int section) override;
    void didSelectRow(ui::TableView& table, ui::IndexPath path) override;

    const QString courseID_;
    // The outer index is the table's section and the inner one its row.
    QList<QList<Download>> chapters_;
    // An empty set also decides the caption of selectButton_ and what a tap on it does.
    QSet<QString> selected_; // by videoId
    ui::TableView* table_ = nullptr;
    ui::View* bar_ = nullptr;
    ui::Button* selectButton_ = nullptr;
};
