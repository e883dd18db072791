/*
 * Goes through the picture picker from its sheet to the album or the camera and compares the size
 * of the picture handed over with that of the screen. savePicture() fills the album, choose()
 * opens the sheet and taps an entry, and tapAndWait() taps a place on the screen that follows. The
 * manager is shared, so each test gives it a form of its own, and the album folder is emptied
 * first because files in it outlast a test.
 */
#include <QDir>
#include <QImageReader>
#include <QTemporaryDir>

#include "Page.h"
#include "platform/core/Device.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/view/screens/Dialogs.h"
#include "ui/LXImagePickerManager.h"

namespace {

/// Remembers the sizes of the pictures that it got.
struct Form : ui::Screen, LXImagePickerManagerDelegate {
    void selectWithImage(const ui::Image& image) override { sizes << image.size(); }
    QList<QSizeF> sizes;
};

struct ImagePickerTest : Page {
    ImagePickerTest() {
        show({375, 667});
        QDir(platform::picturesFolder()).removeRecursively();
        platform::Device::current().hasCamera = false;
        window.setRoot(form);
        LXImagePickerManager::defaultManager().setMyViewController(form.get());
    }
    // The shared window would otherwise hold on to the form as its root after the test.
    ~ImagePickerTest() override { window.setRoot(nullptr); }

    QString savePicture(const QString& name, const QSize& size) {
        const auto path = platform::picturesFolder() + "/" + name;
        // The name may contain a folder, as in trip/large.jpg, which save() wouldn't create.
        QDir().mkpath(QFileInfo(path).path());
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(Qt::red);
        picture.save(path);
        return path;
    }
    /// Opens the sheet and chooses.
    void choose(const QString& source) {
        LXImagePickerManager::defaultManager().showInView();
        watch(1s);
        tap(source);
        watch(1s);
        hands::settle();
        window.renderNow(); // asks for what is in view
        hands::settle();
    }
    void tapAndWait(const QPointF& at) {
        hands::tap(at);
        hands::settle();
        watch(1s);
        hands::settle();
    }
    static std::string album() {
        // Lists the files at the top of the folder only, not those in folders below it.
        return hands::joined(QDir(platform::picturesFolder()).entryList(QDir::Files));
    }

    std::shared_ptr<Form> form = std::make_shared<Form>();
};

TEST_F(ImagePickerTest, HandsOverAPictureOfTheAlbumThatFitsTheScreen) {
    savePicture("trip/large.jpg", {3264, 2448});
    choose("从相册选择");
    EXPECT_FALSE(find("拍照"));
    tapAndWait({40, 100});
    // The screen of 375 by 667 points has 750 by 1334 pixels; the width decides, and 2448 * 750 /
    // 3264 = 562.5 is rounded up.
    EXPECT_EQ(form->sizes, QList<QSizeF>({{750, 563}}));
    EXPECT_EQ(window.topScreen(), form.get());

    savePicture("of a phone.jpg", {8000, 6000});
    // Reading all of its pixels at once would fail under this limit. It holds for the whole
    // process, so it also applies to what runs later.
    QImageReader::setAllocationLimit(100); // MB, of which it takes 192
    choose("从相册选择");
    tapAndWait({40, 100});
    EXPECT_EQ(form->sizes.size(), 2);

    QDir(platform::picturesFolder()).removeRecursively();
    savePicture("small.png", {100, 60});
    choose("从相册选择");
    tapAndWait({40, 100});
    // A small picture is only doubled, not stretched to the width of the screen.
    EXPECT_EQ(form->sizes.last(), QSizeF(200, 120));
    EXPECT_EQ(album(), "small.png");
}

TEST_F(ImagePickerTest, ALongScreenshotStaysAsWideAsTheScreen) {
    struct Case {
        QSize size, given;
    };
    // 1080 by 4320 is four times as high as wide and counts as long: it gets the width of 750 and
    // keeps a height of 3000. 1080 by 2400 doesn't, so it has to fit into 1334 and ends 600 wide.
    // The last one is long but tiny and is doubled.
    const Case cases[] = {{{750, 12000}, {750, 12000}},
                          {{1080, 4320}, {750, 3000}},
                          {{300, 3000}, {300, 3000}}, // which has no more to show
                          {{1080, 2400}, {600, 1334}},
                          {{20, 200}, {40, 400}}};
    for (const auto& [size, given] : cases) {
        QDir(platform::picturesFolder()).removeRecursively();
        savePicture("screenshot.webp", size);
        choose("从相册选择");
        tapAndWait({40, 100});
        // Ends the test here if nothing came, since last() must not be called on an empty list.
        ASSERT_FALSE(form->sizes.isEmpty());
        EXPECT_EQ(form->sizes.last(), given);
    }
}

TEST_F(ImagePickerTest, HandsOverNothingWhenTheStudentChangesHerMind) {
    QFile broken(savePicture("broken.jpg", {10, 10}));
    // Cut to 20 bytes, the file is still listed in the album but can't be read.
    broken.resize(20);
    choose("取消");
    EXPECT_EQ(window.topScreen(), form.get());
    choose("从相册选择");
    tapAndWait({40, 100});
    EXPECT_NE(window.topScreen(), form.get());
    EXPECT_EQ(ui::shownToast(), "这张照片已损坏，无法打开");
    tap("取消");
    watch(1s);
    EXPECT_EQ(window.topScreen(), form.get());
    EXPECT_TRUE(form->sizes.isEmpty());

    window.setRoot(nullptr);
    // With the window's reference given up above, this drops the test's own; the manager then has
    // no screen to show its sheet in.
    form.reset();
    Clock::advance(1s);
    LXImagePickerManager::defaultManager().showInView();
    EXPECT_FALSE(find("从相册选择"));
}

TEST_F(ImagePickerTest, ClosesWhenTheScreenThatAskedHasGoneMeanwhile) {
    const auto stack = std::make_shared<ui::NavigationStack>(std::make_shared<ui::Screen>());
    window.setRoot(stack);
    // Hands over the test's own reference too, so that it can't keep the form alive after the pop
    // below.
    stack->push(std::exchange(form, nullptr), false);
    choose("从相册选择");
    stack->pop(false);
    watch(1s);
    tap("取消");
    watch(1s);
    EXPECT_EQ(window.topScreen(), stack->root());
}

TEST_F(ImagePickerTest, KeepsAPhotoInTheAlbum) {
    const QTemporaryDir folder;
    const auto scene = folder.filePath("scene.png");
    // Moves the picture out of the album, so the photo is the only file found there at the end.
    QFile::rename(savePicture("scene.png", {300, 200}), scene);
    platform::setSetting("camera", scene);
    platform::Device::current().hasCamera = true;
    choose("拍照");
    watch(100ms);
    tapAndWait({375 / 2.0, 667 - 55});
    EXPECT_EQ(form->sizes, QList<QSizeF>({{750, 1333}}));
    // The clock was held at 8:00:00 and choose() let two seconds pass, which gives 080002.
    EXPECT_EQ(album(), "IMG_20180301_080002.jpg");
}

} // namespace
