#pragma once

#include <functional>
#include <vector>

#include "platform/core/Clock.h"
#include "platform/view/base/View.h"

namespace ui {

enum class ContentMode { Stretch, Fit, Fill, Center };

/// Where something of that size lies in the bounds; it may reach beyond them.
QRectF placeIn(const QRectF& bounds, const QSizeF& size, ContentMode mode);

/// Shows a picture, an animation of pictures, or a picture from the web. Lets touches through until
/// it gets a gesture.
class ImageView : public View {
public:
    explicit ImageView(const QRectF& frame = {}, const Image& image = {});
    explicit ImageView(const Image& image) : ImageView({{0, 0}, image.size()}, image) {}
    ~ImageView() override;

    void setImage(const Image& image); // also gives up a picture that is still loading
    const Image& image() const { return image_; }
    void setContentMode(ContentMode mode);

    /// Shows the placeholder until the picture is there, with the pixels that the view's size
    /// takes. One load at a time: a new one replaces it. `done` gets an empty picture when there is
    /// none to be had. The view asks for that again, once each time its page appears, and tells
    /// `done` again.
    void setWebImage(const QString& url, const Image& placeholder = {},
                     std::function<void(const Image&)> done = {},
                     std::function<void(double fraction)> progress = {});
    bool isLoading() const { return load_ != 0; }

    void setFrames(std::vector<Image> frames, double secondsEach, int repeat = 0); // 0: endless
    void startAnimating();
    void stopAnimating();
    bool isAnimating() const { return animating_; }

    QSizeF sizeThatFits(const QSizeF&) const override { return image_.size(); }

protected:
    bool draws() const override { return !shown().isNull(); }
    void draw(QPainter& painter) override;
    void itemChange(ItemChange change, const ItemChangeData& data) override;

private:
    const Image& shown() const { return animating_ ? frames_[shownFrame_] : image_; }
    void show(const Image& image);
    void giveUpLoad();
    void load(const QSizeF& shown, std::function<void(const Image&)> done,
              std::function<void(double)> progress);
    void showFrame(size_t index, int roundsLeft);

    Image image_;
    ContentMode mode_ = ContentMode::Stretch;
    std::vector<Image> frames_;
    platform::Clock::duration frameTime_{};
    int repeat_ = 0;
    size_t shownFrame_ = 0;
    bool animating_ = false;
    platform::Timer frameTimer_;
    quint64 load_ = 0;
    std::function<void()> askAgain_; // while the picture couldn't be had
    QString url_;
    QSizeF loadedFor_; // pixels that the picture from the web fills
};

} // namespace ui
