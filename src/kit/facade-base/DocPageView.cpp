#include "kit/facade-base/DocPageView.h"

#include <QPainter>
#include <cmath>

#include "kit/canvas/PainterCanvas.h"
#include "kit/facade-base/OVDocPageLabelView.h"
#include "platform/core/Device.h"
#include "platform/view/pictures/ImageView.h"

using namespace std::chrono_literals;

namespace {

/// Without the pixels that the page covers in part: white would show there between page and view.
QRectF wholePixelsOf(const QRectF& page, const QTransform& toPixels) {
    constexpr double rounding = 0.01;
    const QRectF place = toPixels.mapRect(page);
    const QRectF whole(
        QPointF(std::ceil(place.left() - rounding), std::ceil(place.top() - rounding)),
        QPointF(std::floor(place.right() + rounding), std::floor(place.bottom() + rounding)));
    return toPixels.inverted().mapRect(whole);
}

} // namespace

DocPageView::DocPageView(const QRectF& frame)
    : View(frame), player_(CreateSwfPlayer()), annoLabelView_(add<OVDocPageLabelView>(bounds())) {
    player_->SetSink(this);
    player_->SetBackgroundColor(255, 255, 255);
}

DocPageView::~DocPageView() { DestroySwfPlayer(player_); }

void DocPageView::setDocPage(std::shared_ptr<OVDocPage> page) {
    const QSizeF before = pageSize();
    docPage_ = std::move(page);
    annoLabelView_->drawPage(docPage_);
    if (pageSize() != before) fitPage();
}

bool DocPageView::openDocPage() {
    setNeedsDisplay();
    // A class turns to a page before its bytes have come.
    if (!docPage_ || !docPage_->pageData) {
        player_->CloseFile();
        return false;
    }
    const std::string_view animations(docPage_->aniCfg.data(), size_t(docPage_->aniCfg.size()));
    return player_->OpenFile(*docPage_->pageData, animations, 0);
}

void DocPageView::goToAnimationStep(int step) { player_->GotoAnimation(step, true); }

void DocPageView::redrawAnnos() { annoLabelView_->setNeedsDisplay(); }

void DocPageView::setFullMode(bool full) {
    if (std::exchange(fullMode_, full) != full) fitPage();
}

void DocPageView::openGLViewShow() {
    stretchesOnce_ = true;
    setNeedsDisplay();
}

void DocPageView::setGlkBackColor(int red, int green, int blue) {
    player_->SetBackgroundColor(red, green, blue);
    setNeedsDisplay();
}

QString DocPageView::getDeviceVersion() { return platform::Device::current().model; }

QSizeF DocPageView::pageSize() const {
    return docPage_ ? QSizeF(docPage_->pageWidth, docPage_->pageHeight) : QSizeF();
}

QTransform DocPageView::pageToView() const {
    const QSizeF page = pageSize();
    if (page.isEmpty()) return {};
    const QRectF place =
        ui::placeIn(bounds(), page, fullMode_ ? ui::ContentMode::Stretch : ui::ContentMode::Fit);
    return QTransform::fromTranslate(place.x(), place.y())
        .scale(place.width() / page.width(), place.height() / page.height());
}

void DocPageView::layoutSubviews() {
    annoLabelView_->setFrame(bounds());
    fitPage();
}

void DocPageView::fitPage() {
    annoLabelView_->setPageToView(pageToView());
    setNeedsDisplay();
}

void DocPageView::draw(QPainter& painter) {
    const bool fillsView = stretchesOnce_ || pageSize().isEmpty();
    stretchesOnce_ = false;
    const QSizeF size = fillsView ? bounds().size() : pageSize();
    painter.save();
    if (!fillsView) painter.setTransform(pageToView(), true);
    if (backgroundColor().alpha() > 0)
        painter.setClipRect(wholePixelsOf({{0, 0}, size}, painter.deviceTransform()));
    {
        PainterCanvas canvas(painter);
        player_->SetViewport(0, 0, float(size.width()), float(size.height()));
        player_->Render(canvas);
    }
    painter.restore();
}

void DocPageView::OnSetTimer(SwfPlayerBase*) {
    animation_.every(66ms, [this] { player_->OnTimer(); });
}
