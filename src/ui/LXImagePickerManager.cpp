#include "ui/LXImagePickerManager.h"

#include "platform/core/Clock.h"
#include "platform/core/Device.h"
#include "platform/media/PhotoAlbum.h"
#include "platform/media/PhotoScreens.h"
#include "platform/view/screens/Dialogs.h"

/// Twice as many pixels as the points it takes on the display; never cropped.
static QImage fitted(const QImage& picture, const QSizeF& screen) {
    QSizeF size = picture.size();
    if (size.width() > screen.width() || size.height() > screen.height())
        size.scale(screen, Qt::KeepAspectRatio);
    return picture.scaled((size * 2).toSize().expandedTo({1, 1}), Qt::IgnoreAspectRatio,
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
