#pragma once

#include <functional>
#include <memory>

#include "platform/view/base/View.h"

namespace ui {

/// A view onto something larger. Children move with the offset.
class ScrollView : public View {
public:
    explicit ScrollView(const QRectF& frame = {});
    ~ScrollView() override;

    void setContentSize(const QSizeF& size);
    QSizeF contentSize() const;
    void setOffset(const QPointF& offset, bool animated = false);
    QPointF offset() const;
    /// The same on whole pixels of the screen: for what stays in its place while the content moves.
    QPointF shownOffset() const;
    void setInsets(const QMarginsF& insets); // room around the content; a change keeps the offset
    QMarginsF insets() const;
    void scrollTo(const QRectF& rect, bool animated = true); // as little as it takes

    void setPaging(bool paging); // comes to rest at multiples of its own size
    void setScrollable(bool scrollable);
    void setAlwaysBounces(Qt::Orientations directions); // also when all fits
    void setShowsIndicators(bool shown);

    void setZoomRange(double smallest, double largest, View* zoomed);
    void setZoomScale(double scale);
    void zoomToRect(const QRectF& rect,
                    bool animated = true); // in the zoomed view; all of it shows
    double zoomScale() const;

    bool isDragging() const;
    bool isMoving() const; // dragged, still rolling, or on its way to an offset set by code

    std::function<void()> onScroll; // every change, from code too
    std::function<void()> onDragBegin;
    std::function<void(const QPointF& offset, bool rolls)> onDragEnd; // rolls: moves on by itself
    std::function<void()> onRest; // after rolling (as pages always do) and after the wheel
    std::function<void()> onScrollAnimationEnd; // after setOffset(..., true), also when stopped
    std::function<void()> onZoom;

    View* hitTest(const QPointF& point) override;
    void layoutSubviews() override;
    void touchBegan(const Touch& touch) override;
    void touchMoved(const Touch&) override {}
    void touchEnded(const Touch& touch) override;
    void touchCancelled() override;
    bool wheelTurned(const Wheel& wheel) override;

protected:
    virtual void didScroll();                // runs onScroll; lists lay out their rows here
    virtual void didLetGo() {}               // the finger has left, nothing rolls yet
    void setHeldOpen(const QMarginsF& room); // shown past the ends, beside the insets
    void setStep(double step);               // comes to rest at multiples of it

private:
    struct Private;
    std::unique_ptr<Private> private_;
};

} // namespace ui
