#include "kit/replay-facade/player/VodGLView.h"

VodGLView::VodGLView(const QRectF& frame)
    : View(frame), movieASImageView_(add<ui::PictureSurface>(bounds())) {
    movieASImageView_->setContentMode(ui::ContentMode::Stretch);
}

void VodGLView::renderAsVideoByImage(const QImage& image) {
    if (!image.isNull()) movieASImageView_->showPicture(image);
}

QSizeF VodGLView::adjustMovieGLView(double ratio) const {
    return fittedSize(bounds().size(), ratio);
}

QSizeF fittedSize(const QSizeF& room, double ratio) {
    return ratio < 0.001 ? room : QSizeF(ratio, 1).scaled(room, Qt::KeepAspectRatio);
}
