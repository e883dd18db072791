#include "platform/view/pictures/ImageView.h"

#include <QPainter>

#include "platform/view/pictures/WebImages.h"

namespace ui {

ImageView::ImageView(const QRectF& frame, const Image& image) : View(frame), image_(image) {
    setTouchable(false);
}

ImageView::~ImageView() { giveUpLoad(); }

void ImageView::setImage(const Image& image) {
    giveUpLoad();
    show(image);
}

void ImageView::show(const Image& image) {
    if (image.identity() == image_.identity()) return;
    image_ = image;
    setNeedsDisplay();
}

void ImageView::setHighlightedImage(const Image& image) {
    highlightedImage_ = image;
    if (highlighted_) setNeedsDisplay();
}

void ImageView::setHighlighted(bool highlighted) {
    if (highlighted == highlighted_) return;
    highlighted_ = highlighted;
    if (!highlightedImage_.isNull()) setNeedsDisplay();
}

void ImageView::setContentMode(ContentMode mode) {
    mode_ = mode;
    setNeedsDisplay();
}

void ImageView::giveUpLoad() {
    if (load_) WebImages::shared().cancel(std::exchange(load_, 0));
}

void ImageView::setWebImage(const QString& url, const Image& placeholder,
                            std::function<void(const Image&)> done,
                            std::function<void(double)> progress) {
    setImage(placeholder);
    const auto loaded = [this, done = std::move(done)](const Image& image) {
        load_ = 0;
        if (!image.isNull()) show(image);
        if (done) done(image);
    };
    // A picture from memory has been told of by now, and `done` may have asked for the next one.
    if (const auto load = WebImages::shared().load(url, loaded, std::move(progress))) load_ = load;
}

void ImageView::setFrames(std::vector<Image> frames, double secondsEach, int repeat) {
    stopAnimating();
    frames_ = std::move(frames);
    secondsEach_ = secondsEach;
    repeat_ = repeat;
}

void ImageView::startAnimating() {
    if (frames_.empty() || animating_) return;
    animating_ = true;
    shownFrame_ = 0;
    setNeedsDisplay();
    const auto each = std::chrono::duration_cast<platform::Clock::duration>(
        std::chrono::duration<double>(secondsEach_));
    frameTimer_.every(each, [this, left = repeat_]() mutable {
        if (shownFrame_ + 1 == frames_.size() && repeat_ > 0 && --left == 0) return stopAnimating();
        shownFrame_ = (shownFrame_ + 1) % frames_.size();
        setNeedsDisplay();
    });
}

/// The view's own picture is back then.
void ImageView::stopAnimating() {
    if (!std::exchange(animating_, false)) return;
    frameTimer_.stop();
    setNeedsDisplay();
}

const Image& ImageView::shown() const {
    if (animating_) return frames_[shownFrame_];
    return highlighted_ && !highlightedImage_.isNull() ? highlightedImage_ : image_;
}

void ImageView::draw(QPainter& painter) {
    const Image& image = shown();
    const QSizeF size = image.size();
    QSizeF target = bounds().size();
    if (mode_ == ContentMode::Center) target = size;
    if (mode_ == ContentMode::Fit) target = size.scaled(target, Qt::KeepAspectRatio);
    if (mode_ == ContentMode::Fill) target = size.scaled(target, Qt::KeepAspectRatioByExpanding);
    QRectF rect({0, 0}, target);
    rect.moveCenter(bounds().center());
    image.paint(painter, rect);
}

} // namespace ui
