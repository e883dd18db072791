#include "video/LXPlayListTableView.h"

#include "downloads/LXDownloadingItems.h"
#include "platform/core/Callback.h"
#include "video/VideoLook.h"

using ui::Image;

namespace {

constexpr double lineHeight = 48; // of rows and of all headers
constexpr int buttonsInRow = 5;

LXDownloadingItems& store() { return LXDownloadingItems::downloadItemCenter(); }

QString iconOf(WatchState state) {
    switch (state) {
        case WatchState::InPart:
            return "study_watchhalf";
        case WatchState::ToTheEnd:
            return "study_watched";
        case WatchState::BeingPlayed:
            return "study_playing";
        default:
            return "study_notpublish";
    }
}

Image badgeOf(const Download& record) {
    if (!record) return {};
    return Image::named(record->isFinished() ? "study_video_cached" : "study_video_caching");
}

class LXListItemCell : public ui::TableCell {
public:
    LXListItemCell() { plain::addHairline(content(), 0, lineHeight); }

    void cellForItem(const LXVideoListItemData& lesson) {
        const auto state = store().watchState(lesson.vid);
        icon_->setImage(Image::named(iconOf(state)));
        title_->setText(lesson.name);
        title_->setTextColor(state == WatchState::BeingPlayed ? artwork::deepBlue
                                                              : ui::rgb(85, 85, 85));
    }

private:
    ui::ImageView* icon_ = video::addPicture(content(), "study_notpublish", lineHeight / 2);
    ui::Label* title_ =
        plain::addText(content(), {40, 0, ui::screenWidth() - 90, lineHeight}, {}, 14);
};

class LXButtonItemCell : public ui::TableCell {
public:
    explicit LXButtonItemCell(LXPlayListTableView* list) {
        const double width = (ui::screenWidth() - 24 - 32) / buttonsInRow;
        for (int index = 0; index < buttonsInRow; ++index) {
            auto* button = content()->add<ui::Button>(
                QRectF(12 + index * (width + 8), 5, width, 38), QString(), ui::systemFont(14));
            button->setCornerRadius(5);
            button->onTap = [this, list, index, button] {
                call(list->onLesson, LXVideoListItemData(lessons_[index]), button);
            };
            buttons_[index] = button;
            badges_[index] =
                button->add<ui::ImageView>(QRectF(std::min(45.0, width - 14), 5, 10, 10));
        }
    }

    void cellForItemArray(const QList<LXVideoListItemData>& lessons) {
        lessons_ = lessons;
        for (int index = 0; index < buttonsInRow; ++index) {
            auto* button = buttons_[index];
            button->setHidden(index >= lessons.size());
            if (button->isHidden()) continue;
            const auto& lesson = lessons[index];
            const bool isPlayed = store().watchState(lesson.vid) == WatchState::BeingPlayed;
            button->setTitle(QString::number(lesson.num));
            button->setTitleColor(isPlayed ? Qt::white : artwork::ink);
            button->setBackgroundColor(isPlayed ? artwork::deepBlue : artwork::fieldGray);
            badges_[index]->setImage(badgeOf(store().item(lesson.ccid)));
        }
    }

private:
    QList<LXVideoListItemData> lessons_;
    std::array<ui::Button*, buttonsInRow> buttons_{};
    std::array<ui::ImageView*, buttonsInRow> badges_{};
};

} // namespace

LXPlayListTableView::LXPlayListTableView(const QRectF& frame, bool isFromCache)
    : TableView(frame, Style::Grouped), showsButtons_(isFromCache) {
    setBackgroundColor(Qt::white);
    setSeparators(false);
    setRowHeight(lineHeight);
    setSectionHeights(lineHeight, 0);
    setDataSource(this);
    setDelegate(this);
    if (!isFromCache) addHeader();
}

void LXPlayListTableView::addHeader() {
    auto* header = new ui::View({0, 0, width(), lineHeight});
    header->setHidden(true); // as long as something else is said in the place of the lessons
    chapterNumberLabel_ =
        plain::addText(header, {13, 0, 100, lineHeight}, {}, 14, artwork::noteGray);
    plain::addHairline(header, 0, lineHeight);
    const auto addButton = [header](const QString& name, double right) {
        const auto picture = Image::named(name);
        auto* button = header->add<ui::Button>(QRectF({0, 0}, picture.size()));
        button->setBackgroundImage(picture);
        button->setHitMargin(11);
        button->setRight(right);
        button->setCenterY(lineHeight / 2);
        return button;
    };
    auto* style = addButton("switch.png", width() - 16);
    style->onTap = [this] {
        showsButtons_ = !showsButtons_;
        reload();
    };
    addButton("down.png", style->left() - 22)->onTap = [this] { call(onDownload); };
    setHeaderView(header);
}

void LXPlayListTableView::setVideoData(LXVideoData data) {
    for (auto& chapter : data.list) {
        for (auto& lesson : chapter.son) {
            lesson.chapterID = chapter.listID;
            lesson.chapterName = chapter.name;
        }
    }
    videoData_ = std::move(data);
    if (chapterNumberLabel_) {
        chapterNumberLabel_->setText(QString("共%1节").arg(videoData_.info.nums));
        chapterNumberLabel_->superview()->setHidden(false);
    }
    reload();
}

void LXPlayListTableView::markBeingPlayed(const LXVideoListItemData& lesson) {
    for (const auto& chapter : videoData().list) {
        for (const auto& other : chapter.son) {
            if (store().watchState(other.vid) == WatchState::BeingPlayed)
                store().setWatchState(other.vid, WatchState::InPart);
        }
    }
    store().setWatchState(lesson.vid, WatchState::BeingPlayed);
    store().savePlayStatus();
    reload();
}

void LXPlayListTableView::scrollToLesson(const LXVideoListItemData& lesson) {
    for (int section = 0; section < videoData().list.size(); ++section) {
        const auto& lessons = videoData().list[section].son;
        const auto found = std::ranges::find(lessons, lesson.itemID, &LXVideoListItemData::itemID);
        if (found == lessons.end()) continue;
        const int row = int(found - lessons.begin()) / (showsButtons_ ? buttonsInRow : 1);
        return scrollToRow({section, row}, Position::None, false);
    }
}

int LXPlayListTableView::numberOfRows(TableView&, int section) {
    const int count = int(videoData().list[section].son.size());
    return showsButtons_ ? (count + buttonsInRow - 1) / buttonsInRow : count;
}

ui::TableCell* LXPlayListTableView::cellForRow(TableView&, ui::IndexPath path) {
    const auto& lessons = videoData().list[path.section].son;
    if (showsButtons_) {
        auto* cell = dequeue<LXButtonItemCell>("cellButton", this);
        cell->cellForItemArray(lessons.mid(qsizetype(path.row) * buttonsInRow, buttonsInRow));
        return cell;
    }
    auto* cell = dequeue<LXListItemCell>("cellList");
    cell->cellForItem(lessons[path.row]);
    return cell;
}

ui::View* LXPlayListTableView::viewForHeader(TableView&, int section) {
    auto* header =
        dequeueHeader<video::ChapterHeader>("chapter", lineHeight, 14, QColor(221, 221, 221));
    header->title->setText(videoData().list[section].name);
    return header;
}

void LXPlayListTableView::didSelectRow(TableView&, ui::IndexPath path) {
    if (!showsButtons_) call(onLesson, videoData().list[path.section].son[path.row], cellAt(path));
}
