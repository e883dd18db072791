/*
 * Shows a still picture, a run of frames in its place, or a picture from the web. Setting a
 * picture gives up the load under way. A load that brings nothing leaves a retry behind, which
 * runs when the view is shown again, and drawing starts a bigger load once the view has outgrown
 * the last.
 */
#include "platform/view/pictures/ImageView.h"

#include <QPainter>

#include "platform/view/base/Window.h"
#include "platform/view/pictures/WebImages.h"

using namespace std::chrono_literals;

namespace ui {

// A size of 100 x 50 in bounds of 200 x 200 becomes 200 x 100 with Fit and 400 x 200 with Fill,
// which then reaches 100 beyond the left and right sides.
QRectF placeIn(const QRectF& bounds, const QSizeF& size, ContentMode mode) {
    QSizeF target = bounds.size();
    if (mode == ContentMode::Center) target = size;
    if (mode == ContentMode::Fit) target = size.scaled(target, Qt::KeepAspectRatio);
    if (mode == ContentMode::Fill) target = size.scaled(target, Qt::KeepAspectRatioByExpanding);
    QRectF place({0, 0}, target);
    place.moveCenter(bounds.center());
    return place;
}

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

void ImageView::setContentMode(ContentMode mode) {
    mode_ = mode;
    setNeedsDisplay();
}

void ImageView::giveUpLoad() {
    url_.clear();
    askAgain_ = {};
    if (load_) WebImages::shared().cancel(std::exchange(load_, 0));
}

void ImageView::setWebImage(const QString& url, const Image& placeholder,
                            std::function<void(const Image&)> done,
                            std::function<void(double)> progress) {
    const Image blurred = WebImages::shared().inMemory(url);
    // Comes before url_ is set, as setImage() clears that along with the old load.
    setImage(blurred.isNull() ? placeholder : blurred);
    url_ = url;
    load(size().isEmpty() ? screenSize() : size(), std::move(done), std::move(progress));
}

void ImageView::load(const QSizeF& shown, std::function<void(const Image&)> done,
                     std::function<void(double)> progress) {
    loadedFor_ = shown * Window::shared().pixelsPerPoint();
    const auto loaded = [=, this](const Image& image) {
        load_ = 0;
        // The retry has its own copies of the size and the callbacks, so moving progress away
        // below doesn't empty it.
        if (image.isNull()) askAgain_ = [=, this] { load(shown, done, progress); };
        else show(image);
        if (done) done(image);
    };
    // A picture from memory has been told of by now, and `done` may have asked for the next one.
    const QSize pixels = loadedFor_.toSize().expandedTo({1, 1});
    if (const auto load = WebImages::shared().load(url_, loaded, std::move(progress), pixels))
        load_ = load;
}

/// Later, as a cell that is used again gets its next picture right after it is seen.
void ImageView::itemChange(ItemChange change, const ItemChangeData& data) {
    View::itemChange(change, data);
    if (!askAgain_ || (change != ItemVisibleHasChanged && change != ItemSceneChange)) return;
    platform::later(this, [this] {
        // Checked again, since the view may have got another picture or been hidden meanwhile. The
        // retry is taken out before it runs, as a new failure puts the next one there.
        if (askAgain_ && window() && isVisible()) std::exchange(askAgain_, {})();
    });
}

void ImageView::setFrames(std::vector<Image> frames, double secondsEach, int repeat) {
    // shown() indexes frames_ while animating_ is set, so the animation must end before they are
    // replaced.
    stopAnimating();
    frames_ = std::move(frames);
    frameTime_ = std::chrono::duration_cast<platform::Clock::duration>(
        std::chrono::duration<double>(secondsEach));
    repeat_ = repeat;
}

void ImageView::startAnimating() {
    if (frames_.empty() || animating_) return;
    animating_ = true;
    showFrame(0, repeat_);
}

void ImageView::showFrame(size_t index, int roundsLeft) {
    shownFrame_ = index;
    setNeedsDisplay();
    frameTimer_.once(std::max<platform::Clock::duration>(frameTime_, 1ms), [=, this] {
        if (index + 1 < frames_.size()) return showFrame(index + 1, roundsLeft);
        if (roundsLeft == 1) return stopAnimating();
        // A repeat of 2 counts 2, 1 and stops; 0 stays 0 and so goes on.
        showFrame(0, std::max(roundsLeft - 1, 0));
    });
}

/// The view's own picture is back then.
void ImageView::stopAnimating() {
    if (!std::exchange(animating_, false)) return;
    frameTimer_.stop();
    setNeedsDisplay();
}

void ImageView::draw(QPainter& painter) {
    const QSizeF pixels = size() * Window::shared().pixelsPerPoint(); // the window grows, too
    const bool hasGrown = pixels.expandedTo(loadedFor_) != loadedFor_;
    // Loaded for 100 points and grown to 110, it asks for 220, which then lasts up to that size. A
    // waiting retry holds this back, or each draw after a failure would start a load.
    if (hasGrown && !url_.isEmpty() && !isLoading() && !askAgain_)
        load(size() * 2, {}, {}); // not at each step
    shown().paint(painter, placeIn(bounds(), shown().size(), mode_));
}

} // namespace ui
