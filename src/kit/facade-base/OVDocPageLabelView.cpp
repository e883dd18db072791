#include "kit/facade-base/OVDocPageLabelView.h"

#include <QPainter>
#include <algorithm>

#include "kit/facade-base/AnnoPainting.h"

namespace {

qsizetype pointCount(const OVAnnoBase& anno) {
    const bool isStroke = anno.type == AnnoType::FreePen || anno.type == AnnoType::FreePenEx;
    return isStroke ? static_cast<const OVAnnoFreePen&>(anno).points.size() : 0;
}

} // namespace

OVDocPageLabelView::OVDocPageLabelView(const QRectF& frame) : View(frame) { setTouchable(false); }

void OVDocPageLabelView::drawPage(std::shared_ptr<const OVDocPage> page) {
    page_ = std::move(page);
    setNeedsDisplay();
}

void OVDocPageLabelView::setPageToView(const QTransform& pageToView) {
    if (pageToView == pageToView_) return;
    pageToView_ = pageToView;
    cacheImage_ = {};
    setNeedsDisplay();
}

// A pointer is replaced at each of its moves, and isn't in the picture.
bool OVDocPageLabelView::cacheIsBeginningOfPage() const {
    const auto same = [](const Painted& painted, const auto& anno) {
        if (painted.anno != anno) return painted.anno->isPointer() && anno->isPointer();
        return painted.points == pointCount(*anno);
    };
    return painted_.size() <= page_->annos.size() &&
           std::equal(painted_.begin(), painted_.end(), page_->annos.begin(), same);
}

void OVDocPageLabelView::draw(QPainter& painter) {
    const QSize pixels(painter.device()->width(), painter.device()->height());
    if (cacheImage_.size() != pixels || !cacheIsBeginningOfPage()) {
        cacheImage_ = QImage(pixels, QImage::Format_ARGB32_Premultiplied);
        cacheImage_.fill(Qt::transparent);
        painted_.clear();
    }

    QPainter cache(&cacheImage_);
    cache.setRenderHint(QPainter::Antialiasing);
    cache.setTransform(painter.transform());
    std::for_each(std::next(page_->annos.begin(), std::ssize(painted_)), page_->annos.end(),
                  [&](const auto& anno) {
                      paintAnno(cache, *anno, pageToView_);
                      painted_.push_back({anno, pointCount(*anno)});
                  });
    cache.end();

    painter.save();
    painter.resetTransform();
    painter.drawImage(0, 0, cacheImage_);
    painter.restore();
}
