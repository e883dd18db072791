#pragma once

#include "api/lessons/LXVideoListCommand.h"
#include "platform/view/scroll/TableView.h"

/// The chapters and lessons of a course, as rows or as numbered buttons, with what the student has
/// watched and downloaded of them.
class LXPlayListTableView : public ui::TableView,
                            private ui::TableDataSource,
                            private ui::TableDelegate {
public:
    /// With `isFromCache`, for choosing downloads, the list has only the buttons, and no header.
    explicit LXPlayListTableView(const QRectF& frame, bool isFromCache = false);

    void setVideoData(LXVideoData data); // tells each lesson its chapter
    const LXVideoData& videoData() const { return videoData_; }

    /// Marks the lesson as being played, and the one that was before as watched in part.
    void markBeingPlayed(const LXVideoListItemData& lesson);
    void scrollToLesson(const LXVideoListItemData& lesson);

    std::function<void(const LXVideoListItemData&, const ui::View* tapped)> onLesson;
    std::function<void()> onDownload;

private:
    void addHeader();

    int numberOfSections(TableView&) override { return int(videoData_.list.size()); }
    int numberOfRows(TableView&, int section) override;
    ui::TableCell* cellForRow(TableView&, ui::IndexPath path) override;
    ui::View* viewForHeader(TableView&, int section) override;
    bool shouldHighlightRow(TableView&, ui::IndexPath) override { return !showsButtons_; }
    void didSelectRow(TableView&, ui::IndexPath path) override;

    LXVideoData videoData_;
    bool showsButtons_;
    ui::Label* chapterNumberLabel_ = nullptr;
};
