#pragma once

#include <QImage>

#include "platform/core/PlanarPicture.h"
#include "platform/view/base/View.h"
#include "platform/view/pictures/ImageView.h"

namespace ui {

/// Shows moving pictures: lessons, live video, shared desktops, replays. Handing it a frame costs
/// nothing; only the newest one is converted, when the window draws, and none while it isn't seen.
/// Lets touches through until it gets a gesture.
class PictureSurface : public View {
public:
    explicit PictureSurface(const QRectF& frame = {});

    void showPicture(const platform::PlanarPicture& picture); // one that isn't whole is ignored
    void showPicture(const QImage& picture); // opaque, of any format; a null one clears the surface
    QSize pictureSize() const;               // pixels; empty while there is none

    void setContentMode(ContentMode mode); // Fit at first; nothing is drawn outside the bounds

    /// False when the processor scales. Who can make pictures of any size then best makes them as
    /// large as they are shown.
    bool scalesForFree() const;

protected:
    bool draws() const override { return !pictureSize().isEmpty(); }
    void draw(QPainter& painter) override;
    bool hasOwnNode() const override { return true; }
    QSGNode* updateOwnNode(QSGNode* old, const QSizeF& seenSize) override;

private:
    QImage pixels(const QSize& size) const;

    platform::PlanarPicture planes_; // at most one of the two holds a picture
    QImage image_;
    quint64 number_ = 0; // of the picture
    ContentMode mode_ = ContentMode::Fit;
};

} // namespace ui
