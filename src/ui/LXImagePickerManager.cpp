#include "ui/LXImagePickerManager.h"

#include "platform/core/Clock.h"
#include "platform/core/Device.h"
#include "platform/media/PhotoAlbum.h"
#include "platform/media/PhotoScreens.h"
#include "platform/view/screens/Dialogs.h"

/// Twice as many pixels as the points it takes on the display; never cropped. What is much higher
/// than the display, such as a long screenshot, could be read by nobody if all of it fitted: that
/// takes the whole width, with no more pixels than it has.
static QImage fitted(const QImage& picture, const QSizeF& screen) {
    constexpr double highestJpeg = 65'000;
    QSizeF size = picture.size();
    if (size.width() > screen.width())
        size.scale({screen.width(), size.height()}, Qt::KeepAspectRatio);
    const bool isLong = size.height() > 1.5 * screen.height();
    if (!isLong && size.height() > screen.height()) size.scale(screen, Qt::KeepAspectRatio);
    size *= 2;
    const QSizeF most(picture.width(), std::min(highestJpeg, double(picture.height())));
    if (isLong && size.height() > most.height()) size.scale(most, Qt::KeepAspectRatio);
    return picture.scaled(size.toSize().expandedTo({1, 1}), Qt::IgnoreAspectRatio,
                          Qt::SmoothTransformation);
}

LXImagePickerManager& LXImagePickerManager::defaultManager() {
    static LXImagePickerManager manager;
    return manager;
}

void LXImagePickerManager::showInView() {
    if (!myViewController_) return;
    ui::ActionSheet sheet;
    sheet.choices = {"从相册选择"};
    QList<Source> sources{Source::Album};
    if (platform::Device::current().hasCamera) {
        sheet.choices.prepend("拍照");
        sources.prepend(Source::Camera);
    }
    sheet.onChoice = [this, sources](int choice) {
        if (choice >= 0) return open(sources[choice]);
        if (delegate_) delegate_->selectNothing();
    };
    ui::show(myViewController_.get(), sheet);
}

void LXImagePickerManager::open(Source source) {
    if (!myViewController_) return;
    const auto done = [this, source](const QImage& picture) { picked(picture, source); };
    const auto picker =
        source == Source::Camera ? ui::cameraScreen(done) : ui::photoAlbumScreen(done);
    if (myViewController_->present(picker)) picker_ = picker.get();
}

/// The picker closes also when the screen that asked has gone meanwhile.
void LXImagePickerManager::picked(const QImage& picture, Source source) {
    if (!picker_) return;
    picker_->dismiss(true, [this, picture, source] {
        if (picture.isNull()) {
            if (delegate_) delegate_->selectNothing();
            return;
        }
        if (source == Source::Camera) platform::PhotoAlbum::add(picture);
        auto image = std::make_shared<QImage>(picture);
        platform::inBackground(
            [image, screen = ui::screenSize()] { *image = fitted(*image, screen); },
            [this, image] {
                if (delegate_) delegate_->selectWithImage(ui::Image(*image));
            });
    });
}
