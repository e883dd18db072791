#include "ui/LXFullScreenImageView.h"

#include <QPainter>

#include "platform/core/Callback.h"
#include "platform/view/base/Animation.h"
#include "platform/view/base/Gesture.h"
#include "platform/view/base/Window.h"
#include "platform/view/pictures/WebImages.h"

namespace {

constexpr double deleteStrip = 40; // above the picture

/// A formula is often black on nothing, and couldn't be read on the viewer's black.
class PictureOnWhite : public ui::ImageView {
    using ImageView::ImageView;

    void draw(QPainter& painter) override {
        ImageView::draw(painter);
        // Within the edges, which are partly transparent in every picture.
        const double pixel = 1 / painter.transform().m11();
        painter.setCompositionMode(QPainter::CompositionMode_DestinationOver);
        painter.fillRect(bounds().adjusted(pixel, pixel, -pixel, -pixel), Qt::white);
    }
};

} // namespace

LXFullScreenImageView::LXFullScreenImageView(const ui::Image& image, const QRectF& frame,
                                             const QRectF& thumbnailImageFrame,
                                             const QString& bigImgUrl, bool hasDeleteButton)
    : View(frame),
      bigImgUrl_(bigImgUrl),
      scrollView_(
          add<ui::ScrollView>(bounds().adjusted(0, hasDeleteButton ? deleteStrip : 0, 0, 0))),
      imageView_(scrollView_->add<PictureOnWhite>(image)),
      activityIndicator_(scrollView_->add<ui::ActivityIndicator>(20, Qt::white)),
      singleTap_(scrollView_->addGesture<ui::TapGesture>([this] { removeFullScreenImage(); })) {
    setBackgroundColor(Qt::black);
    activityIndicator_->setCenter(scrollView_->bounds().center());
    thumbnailFrame_ = thumbnailImageFrame.translated(-frame.topLeft() - scrollView_->origin());
    imageView_->setFrame(thumbnailFrame_);
    scrollView_->setShowsIndicators(false); // they would stay over the page while it closes
    scrollView_->onZoom = [this] { centerImage(); };
    if (!hasDeleteButton) return;
    deleteButton_ = add<ui::Button>(QRectF(width() - 46, 5, 36, 42));
    deleteButton_->setImage(ui::Image::named("exercise_del"));
    deleteButton_->setImageInsets({0, 0, -10, 0});
    deleteButton_->onTap = [this] { call(onDeleteEvent); };
}

void LXFullScreenImageView::showAttached(const platform::Living* owner, const ui::Image& image,
                                         const ui::View& thumbnail,
                                         std::function<void()> onDelete) {
    auto* viewer = ui::Window::shared().addOverlay<LXFullScreenImageView>(
        owner, image, QRectF({0, 0}, ui::screenSize()),
        thumbnail.convertTo(nullptr, thumbnail.bounds()), QString(), true);
    viewer->onDeleteEvent = [viewer, onDelete = std::move(onDelete)] {
        onDelete();
        viewer->removeFullScreenImage();
    };
}

void LXFullScreenImageView::didMoveToWindow() {
    if (shownIn()) open();
}

void LXFullScreenImageView::open() {
    moveImage(fittedFrame(), [this] {
        if (!bigImgUrl_.isEmpty()) return loadBigImage();
        makeZoomable(imageView_->image().size(), std::min(widthRatio(), 1.0));
    });
}

void LXFullScreenImageView::loadBigImage() {
    activityIndicator_->start();
    ui::WebImages::shared().forget(bigImgUrl_); // always the picture as it is now
    imageView_->setWebImage(
        bigImgUrl_, imageView_->image(),
        [this](const ui::Image& image) {
            activityIndicator_->stop();
            if (!image.isNull()) showBigImage();
        },
        [this](double) { activityIndicator_->stop(); });
}

void LXFullScreenImageView::showBigImage() {
    moveImage(fittedFrame(), [this] {
        const QSizeF size = imageView_->image().size();
        if (widthRatio() < 1) return makeZoomable(size, widthRatio());
        // A small picture can be enlarged until it is wider than the screen.
        double factor = 1;
        while (size.width() * factor <= scrollView_->width()) factor *= 2;
        makeZoomable(size * factor, 1 / factor);
    });
}

void LXFullScreenImageView::removeFullScreenImage() {
    setBackgroundColor(Qt::transparent);
    if (deleteButton_) deleteButton_->setHidden(true);
    activityIndicator_->stop();
    imageView_->setImage(imageView_->image()); // nothing is loaded any more
    scrollView_->setZoomScale(0);
    moveImage(thumbnailFrame_.translated(scrollView_->offset()), [this] { removeFromSuperview(); });
}

/// Taps count again when the picture has arrived. A later movement takes the place of this one.
void LXFullScreenImageView::moveImage(const QRectF& to, std::function<void()> done) {
    singleTap_->setEnabled(false);
    ui::animate(
        this, 0.5, [&] { imageView_->setFrame(to); },
        [this, number = ++moves_, done = std::move(done)] {
            if (number != moves_) return;
            singleTap_->setEnabled(true);
            done();
        });
}

/// Lets the picture be zoomed from the smallest scale, at which it begins, up to its largest size.
void LXFullScreenImageView::makeZoomable(const QSizeF& largest, double smallestScale) {
    imageView_->setFrame({{0, 0}, largest});
    scrollView_->setZoomRange(smallestScale, 1, imageView_);
    scrollView_->setZoomScale(smallestScale);
    const QSizeF hidden = scrollView_->contentSize() - scrollView_->size();
    scrollView_->setOffset({0, std::max(0.0, hidden.height() / 2)});
}

void LXFullScreenImageView::centerImage() {
    const QSizeF size = scrollView_->contentSize().expandedTo(scrollView_->size());
    imageView_->setCenter({size.width() / 2, size.height() / 2});
}

double LXFullScreenImageView::widthRatio() const {
    return scrollView_->width() / imageView_->image().width();
}

/// As wide as the screen, or as large as it is when that is less; in the middle.
QRectF LXFullScreenImageView::fittedFrame() const {
    QRectF frame({0, 0}, imageView_->image().size() * std::min(widthRatio(), 1.0));
    frame.moveCenter(scrollView_->bounds().center());
    return frame;
}
