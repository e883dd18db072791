/*
 * Draws the laid-out text itself and leaves the pictures to image views placed over it. setData
 * makes these views anew in the order of imageArray(), so one index serves both lists; draw then
 * starts the loading.
 */
#include "ui/text/CTDisplayView.h"

CTDisplayView::CTDisplayView(const QRectF& frame) : View(frame) {
    setTouchable(false);
    setClips(true);
}

void CTDisplayView::setData(const NxCoreTextData& data) {
    data_ = data;
    removeAllSubviews();
    images_.clear();
    for (const auto& image : data_.imageArray()) {
        images_.push_back(add<ui::ImageView>(image.imagePosition));
    }
    setNeedsDisplay();
}

// The layout already has its size, so the space offered plays no part.
QSizeF CTDisplayView::sizeThatFits(const QSizeF&) const { return data_.ctFrame().size(); }

/// Pictures that didn't come are asked for again each time.
void CTDisplayView::draw(QPainter& painter) {
    data_.ctFrame().draw(painter, {0, 0});
    for (size_t i = 0; i < images_.size(); ++i) {
        if (images_[i]->image().isNull() && !images_[i]->isLoading()) loadWebImage(i);
    }
}

void CTDisplayView::loadWebImage(size_t index) {
    images_[index]->setWebImage(data_.imageArray()[index].imageURL);
}
