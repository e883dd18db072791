#pragma once

#include <QPointF>
#include <QQuickItem>
#include <QRectF>
#include <memory>
#include <vector>

#include "platform/core/Weakly.h"
#include "platform/view/Image.h"
#include "platform/view/Look.h"

class QPainter;

namespace ui {

class Gesture;
class View;
class Window;

/// Destroys a view later in the main loop, so that a view may remove itself in its own callback.
struct DestroyLater {
    void operator()(View* view) const;
};
template <class V = View>
using Owned = std::unique_ptr<V, DestroyLater>;

/// Which edges and sizes give way when the parent changes its size.
enum Stretch {
    FlexibleLeft = 1,
    FlexibleWidth = 2,
    FlexibleRight = 4,
    FlexibleTop = 8,
    FlexibleHeight = 16,
    FlexibleBottom = 32,
};

struct Touch {
    QPointF position; // in the view that is told
    QPointF inWindow;
};

/// A rectangle on the screen that draws, holds other views and takes touches. Its values change at
/// once, also inside ui::animate(): only the picture follows slowly. Owned by its parent view.
class View : public QQuickItem, public platform::Living {
public:
    explicit View(const QRectF& frame = {});
    ~View() override;

    // The tree. add<Label>(frame) makes a view on top of the others and returns it.
    template <class V, class... Arguments>
    V* add(Arguments&&... arguments) {
        auto* view = new V(std::forward<Arguments>(arguments)...);
        addSubview(view);
        return view;
    }
    void addSubview(View* view); // owns it from now on; takes it from its old parent as it is
    void insertSubview(View* view, int index);
    void bringSubviewToFront(View* view);
    void sendSubviewToBack(View* view);
    void exchangeSubviews(int first, int second);
    Owned<> removeFromSuperview(); // whoever doesn't keep the result has destroyed the view
    void removeAllSubviews();

    View* superview() const;
    const std::vector<View*>& subviews() const { return inner_ ? inner_->subviews_ : subviews_; }
    bool isInside(const View* ancestor) const; // also true for the ancestor itself
    Window* shownIn() const;                   // null while it is in no window

    int tag() const { return tag_; }
    void setTag(int tag) { tag_ = tag; }
    View* viewWithTag(int tag); // itself or one below
    template <class V>
    V* viewWithTag(int tag) {
        return dynamic_cast<V*>(viewWithTag(tag));
    }

    // Geometry, in the parent's points. The frame of a rotated view is its outer box.
    QRectF frame() const;
    void setFrame(const QRectF& frame);
    void setFrame(double x, double y, double width, double height) {
        setFrame({x, y, width, height});
    }
    QRectF bounds() const { return {{0, 0}, size_}; }
    QPointF center() const { return center_; }
    void setCenter(const QPointF& center);
    double rotation() const { return rotation_; } // degrees, clockwise
    void setRotation(double degrees);
    double zoom() const { return zoom_; } // drawn larger or smaller around the centre
    void setZoom(double factor);

    QPointF origin() const { return frame().topLeft(); }
    void setOrigin(const QPointF& origin) { setFrame({origin, frame().size()}); }
    QSizeF size() const { return frame().size(); }
    void setSize(const QSizeF& size) { setFrame({frame().topLeft(), size}); }
    double x() const { return frame().x(); }
    void setX(double x) { setOrigin({x, y()}); }
    double y() const { return frame().y(); }
    void setY(double y) { setOrigin({x(), y}); }
    double width() const { return frame().width(); }
    void setWidth(double width) { setSize({width, height()}); }
    double height() const { return frame().height(); }
    void setHeight(double height) { setSize({width(), height}); }
    double left() const { return x(); }
    void setLeft(double left) { setX(left); }
    double right() const { return x() + width(); }
    void setRight(double right) { setX(right - width()); }
    double bottom() const { return y() + height(); }
    void setBottom(double bottom) { setY(bottom - height()); }
    double tail() const { return bottom(); }
    void setTail(double tail) { setBottom(tail); }
    double centerX() const { return center_.x(); }
    void setCenterX(double x) { setCenter({x, center_.y()}); }
    double centerY() const { return center_.y(); }
    void setCenterY(double y) { setCenter({center_.x(), y}); }

    QPointF convertTo(const View* other, const QPointF& point) const; // null: the window
    QRectF convertTo(const View* other, const QRectF& rect) const;

    // Layout. Runs after a size change and before the next frame; layoutIfNeeded() runs it now.
    virtual void layoutSubviews() {}
    void setNeedsLayout();
    void layoutIfNeeded();
    void setStretch(int stretch) { stretch_ = stretch; } // Stretch values, joined
    virtual QSizeF sizeThatFits(const QSizeF& available) const;
    void sizeToFit(); // keeps the origin

    // Look
    void setBackgroundColor(const QColor& color);
    QColor backgroundColor() const { return backgroundColor_; }
    void setBackgroundPattern(const Image& image); // repeated
    void setAlpha(double alpha);
    double alpha() const { return alpha_; }
    void setHidden(bool hidden);
    bool isHidden() const { return hidden_; }
    void setBorder(double width, const QColor& color); // 0.5 is one device pixel on every screen
    void setCornerRadius(double radius);               // of background, border and own drawing
    double cornerRadius() const { return cornerRadius_; }
    void setClips(bool clips); // children, to the bounds
    bool clips() const { return clips_; }

    /// Own drawing, kept as a picture until setNeedsDisplay(). Called only when draws() says so.
    virtual bool draws() const { return false; }
    virtual void draw(QPainter& painter) { (void)painter; }
    void setNeedsDisplay();

    QImage snapshot(double scale = 0); // of the view and all below; 0: the screen's own scale

    // Touch. A view that can't be touched lets touches through to what lies behind.
    void setTouchable(bool touchable) { touchable_ = touchable; } // the views below it included
    bool isTouchable() const { return touchable_; }
    virtual bool contains(const QPointF& point) const override; // larger or smaller than the bounds
    virtual View* hitTest(const QPointF& point); // the top-most view there; null lets it through
    virtual void touchBegan(const Touch&) {}
    virtual void touchMoved(const Touch&) {}
    virtual void touchEnded(const Touch&) {}
    virtual void touchCancelled() {}

    template <class G, class... Arguments>
    G* addGesture(Arguments&&... arguments) {
        auto gesture = std::make_unique<G>(std::forward<Arguments>(arguments)...);
        auto* result = gesture.get();
        attach(std::move(gesture));
        return result;
    }
    const std::vector<std::unique_ptr<Gesture>>& gestures() const { return gestures_; }
    void removeGesture(Gesture* gesture);

    // Moving between windows, and being found by what it shows (tests, screen readers).
    virtual void didMoveToWindow() {}
    virtual QString shownText() const { return {}; }

protected:
    QSGNode* updatePaintNode(QSGNode* old, UpdatePaintNodeData*) override;

    /// From now on the subviews live in this one of them, which may move with them (scrolling). All
    /// calls about the tree, subviews() and superview() included, act as if it weren't there. Null
    /// lets the view itself take views again, beside the inner one.
    void setInner(View* inner) { inner_ = inner; }

private:
    friend class Animator;
    friend class Window;
    void attach(std::unique_ptr<Gesture> gesture);

    View* superview_ = nullptr;
    View* inner_ = nullptr;
    std::vector<View*> subviews_;
    std::vector<std::unique_ptr<Gesture>> gestures_;
    QSizeF size_;
    QPointF center_;
    double rotation_ = 0;
    double zoom_ = 1;
    double alpha_ = 1;
    double cornerRadius_ = 0;
    double borderWidth_ = 0;
    QColor borderColor_;
    QColor backgroundColor_{Qt::transparent};
    Image backgroundPattern_;
    int tag_ = 0;
    int stretch_ = 0;
    bool hidden_ = false;
    bool clips_ = false;
    bool touchable_ = true;
    bool needsLayout_ = true;
    bool needsDisplay_ = true;
};

} // namespace ui
