/*
 * Shows the album as a grid and gives the tapped picture, or a null one on cancel, to whoever
 * opened it. The table asks for rows, each row hands its slice of the file list to its thumbnails,
 * and a tap turns row and column back into an index into that list. Loads run in the background;
 * the screen and each thumbnail own a token whose end silences callbacks that would otherwise
 * reach them too late.
 */
#include <QDir>
#include <array>
#include <cmath>

#include "platform/core/Files.h"
#include "platform/media/PhotoAlbum.h"
#include "platform/media/PhotoScreens.h"
#include "platform/view/base/Gesture.h"
#include "platform/view/base/Window.h"
#include "platform/view/screens/Dialogs.h"
#include "platform/view/scroll/TableView.h"

namespace ui {
namespace {

constexpr int columns = 4;
constexpr double gap = 2;

// Gaps lie only between the columns: on a screen 375 points wide, (375 - 2 * 3) / 4 = 92.25.
double side() { return (screenWidth() - gap * (columns - 1)) / columns; }

/// Reads its picture when it comes into view, and gives that up when it leaves before.
class Thumbnail : public ImageView {
public:
    Thumbnail() {
        setBackgroundColor(rgb(240, 240, 240));
        setContentMode(ContentMode::Fill);
        setClips(true);
    }
    void show(const QString& file) {
        setHidden(file.isEmpty());
        setImage({});
        // Rows are reused, so a load for the previous file may still be under way. Replacing the
        // token expires the old one, and that load can't put its picture here any more. This comes
        // before the check for an empty name, as a place that is emptied must drop its load too.
        wanted_ = std::make_shared<char>();
        if (file.isEmpty()) return;
        // From points to pixels, rounded up so that the picture is never too small: 92.25 points
        // at 2 pixels each are 184.5, hence 185.
        const int pixels = int(std::ceil(side() * Window::shared().pixelsPerPoint()));
        platform::PhotoAlbum::load(file, {pixels, pixels}, wanted_,
                                   [this](const QImage& picture) { setImage(Image(picture)); });
    }

private:
    std::shared_ptr<const void> wanted_;
};

class PhotoRow : public TableCell {
public:
    explicit PhotoRow(const std::function<void(int photo)>& pick) {
        setHighlightColor(Qt::transparent);
        for (int column = 0; column < columns; ++column) {
            auto* photo = thumbnails_[size_t(column)] = content()->add<Thumbnail>();
            photo->setFrame(column * (side() + gap), 0, side(), side());
            // The row is looked up at the tap, because a reused cell changes its row while its
            // columns stay: row 2, column 1 is photo 9.
            photo->addGesture<TapGesture>(
                [this, column, pick] { pick(indexPath().row * columns + column); });
        }
    }
    void show(const QStringList& files) {
        for (int column = 0; column < columns; ++column)
            thumbnails_[size_t(column)]->show(files.value(column));
    }

private:
    std::array<Thumbnail*, columns> thumbnails_{};
};

class PhotoAlbumScreen : public Screen, TableDataSource {
public:
    explicit PhotoAlbumScreen(PictureTaken done) : done_(std::move(done)) {
        setTitle("照片");
        auto* cancel = new Button({0, 0, 40, 44}, "取消", systemFont(16), rgb(51, 51, 51));
        cancel->onTap = [this] { finish({}); };
        setRightItems({cancel});
    }

    void viewDidLoad() override {
        view()->setBackgroundColor(Qt::white);
        table_ = view()->add<TableView>();
        table_->setSeparators(false);
        table_->setRowHeight(side() + gap);
        table_->setDataSource(this);
        platform::PhotoAlbum::list(weakly(this, [this](const QStringList& files) {
            files_ = files;
            table_->reload();
            if (files.isEmpty()) showEmpty();
        }));
    }
    void viewDidLayout() override { table_->setFrame(view()->bounds()); }

    int numberOfRows(TableView&, int) override {
        // Rounds up: 9 files make (9 + 3) / 4 = 3 rows, and none make 3 / 4 = 0.
        return int(files_.size() + columns - 1) / columns;
    }
    TableCell* cellForRow(TableView& table, IndexPath path) override {
        auto* row = table.dequeue<PhotoRow>("photos", [this](int photo) { pick(files_[photo]); });
        row->show(files_.mid(qsizetype(path.row) * columns, columns));
        return row;
    }

private:
    void showEmpty() {
        const auto folder = QDir(platform::picturesFolder()).dirName();
        view()->add<Label>(view()->bounds(), "“" + folder + "”文件夹里没有照片", systemFont(15),
                           rgb(153, 153, 153), Alignment::Center);
    }
    void pick(const QString& file) {
        // Whole, the largest photos of phones take more memory than Qt gives a picture.
        constexpr QSize enough{4096, 4096};
        // The token goes with the screen, so the callback never meets a screen that is gone. After
        // an unreadable file the screen stays, with done_ unused, and another photo can be picked.
        platform::PhotoAlbum::load(file, enough, wanted_, [this](const QImage& picture) {
            if (picture.isNull()) toast("这张照片已损坏，无法打开");
            else finish(picture);
        });
    }
    void finish(const QImage& picture) {
        // Emptied before it is called, so a second tap, or a load that ends after a cancel, finds
        // nothing to call.
        if (const auto done = std::exchange(done_, {})) done(picture);
    }

    const std::shared_ptr<const void> wanted_ = std::make_shared<char>();
    PictureTaken done_;
    QStringList files_;
    TableView* table_ = nullptr;
};

} // namespace

ScreenRef photoAlbumScreen(PictureTaken done) {
    return std::make_shared<NavigationStack>(std::make_shared<PhotoAlbumScreen>(std::move(done)));
}

} // namespace ui
