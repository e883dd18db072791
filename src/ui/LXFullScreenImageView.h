#pragma once

#include <functional>

#include "platform/view/controls/Button.h"
#include "platform/view/controls/Controls.h"
#include "platform/view/pictures/ImageView.h"
#include "platform/view/scroll/ScrollView.h"

namespace ui {
class TapGesture;
}

/// A picture that grows out of its thumbnail to fill the window, to be zoomed and moved. A tap lets
/// it shrink back and removes it. Whoever opens it adds it over everything.
class LXFullScreenImageView : public ui::View {
public:
    /// Both frames in the window. With an address, the large picture from there takes the place of
    /// the thumbnail.
    LXFullScreenImageView(const ui::Image& image, const QRectF& frame,
                          const QRectF& thumbnailImageFrame, const QString& bigImgUrl = {},
                          bool hasDeleteButton = false);

    std::function<void()> onDeleteEvent; // the viewer stays open
    void removeFullScreenImage();

    /// Over the window, for a picture that the student has attached and may delete there.
    static void showAttached(const platform::Living* owner, const ui::Image& image,
                             const ui::View& thumbnail, std::function<void()> onDelete);

    void didMoveToWindow() override;

private:
    void open();
    void loadBigImage();
    void showBigImage();
    void moveImage(const QRectF& to, std::function<void()> done);
    void makeZoomable(const QSizeF& largest, double smallestScale);
    void centerImage();
    double widthRatio() const;
    QRectF fittedFrame() const;

    QString bigImgUrl_;
    ui::ScrollView* scrollView_;
    ui::ImageView* imageView_;
    ui::ActivityIndicator* activityIndicator_;
    ui::TapGesture* singleTap_;
    ui::Button* deleteButton_ = nullptr;
    QRectF thumbnailFrame_; // in the scroll view
    int moves_ = 0;
};
