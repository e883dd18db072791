#pragma once

#include <QPointF>
#include <QQuickItem>
#include <QRectF>
#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "platform/core/Weakly.h"
#include "platform/view/base/Look.h"
#include "platform/view/pictures/Image.h"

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

/// A turn of the mouse wheel or a slide on the trackpad, in points.
struct Wheel {
    QPointF delta; // positive: the content moves right and down
    bool precise;  // a trackpad, which sends many small steps and does its own rolling
};

/// A rectangle on the screen that draws, holds other views and takes touches. Its values change at
/// once, also inside ui::animate(): only the picture follows slowly. Owned by its parent view.
class View : public QQuickItem, public platform::Living {
public:
    explicit View(const QRectF& frame = {});
    ~View() override;
    void destroy(); // at once; nothing calls it, or a view below it, while they go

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
    Owned<> removeFromSuperview(); // whoever doesn't keep the result has destroyed the view
    void detach();                 // takes out a view that somebody else owns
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

    // Geometry, in the parent's points. The frame of a rotated view is its outer box. These hide
    // x(), width(), rotation() and the like of QQuickItem, which say where an animation has the
    // view now: code that places views needs to know where they will be.
    QRectF frame() const;
    void setFrame(const QRectF& frame);
    void setFrame(double x, double y, double width, double height) {
        setFrame({x, y, width, height});
    }
    QRectF bounds() const { return {{0, 0}, box_.size()}; }
    QPointF center() const { return box_.center(); }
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
    double top() const { return y(); }
    void setTop(double top) { setY(top); }
    double bottom() const { return y() + height(); }
    void setBottom(double bottom) { setY(bottom - height()); }
    double tail() const { return bottom(); }
    void setTail(double tail) { setBottom(tail); }
    double centerX() const { return center().x(); }
    void setCenterX(double x) { setCenter({x, centerY()}); }
    double centerY() const { return center().y(); }
    void setCenterY(double y) { setCenter({centerX(), y}); }

    QPointF convertTo(const View* other, const QPointF& point) const; // null: the window
    QRectF convertTo(const View* other, const QRectF& rect) const;

    // Layout. Runs before the next frame after a new size or subview, once the view is visible and
    // has a size; layoutIfNeeded() runs it now. What a view does in its own pass asks for no other.
    virtual void layoutSubviews() {}
    void setNeedsLayout();
    void layoutIfNeeded();
    void setStretch(int stretch) { stretch_ = stretch; } // Stretch values, joined
    virtual QSizeF sizeThatFits(const QSizeF& available) const;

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
    void setClips(bool clips); // children, to the bounds and their round corners

    /// Own drawing, kept as a picture until setNeedsDisplay(). Called only when draws() says so.
    virtual bool draws() const { return false; }
    virtual void draw(QPainter& painter) { (void)painter; }
    virtual QRectF drawnArea() const { return bounds(); } // may be larger than the bounds
    void setNeedsDisplay();

    /// Shows the view and all below, except typed text and web pages. Scale 0: the screen's own.
    QImage snapshot(double scale = 0);

    // Touch. A view that can't be touched lets touches through to what lies behind.
    void setTouchable(bool touchable) { touchable_ = touchable; } // the views below it included
    bool isTouchable() const { return touchable_; }
    virtual bool contains(const QPointF& point) const override; // larger or smaller than the bounds
    virtual View* hitTest(const QPointF& point); // the top-most view there; null lets it through
    // A view that doesn't override these leaves its touches to its superview.
    virtual void touchBegan(const Touch& touch);
    virtual void touchMoved(const Touch& touch);
    virtual void touchEnded(const Touch& touch);
    virtual void touchCancelled();
    /// Offered to the view under the pointer, then to those around it, until one takes it.
    virtual bool wheelTurned(const Wheel&) { return false; }
    virtual bool takesTaps() const { return false; }  // tap gestures around it don't see them
    virtual bool takesDrags() const { return false; } // pans around it don't take over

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
    void itemChange(ItemChange change, const ItemChangeData& data) override;

    /// For a drawing that changes too often to be painted: a node of the view's own shows it, and
    /// draw() serves only where that can't (snapshots, round corners, borders).
    virtual bool hasOwnNode() const { return false; }
    /// Returns the old node, or a new one when there is none. The main thread waits meanwhile.
    virtual QSGNode* updateOwnNode(QSGNode* old, const QSizeF& /*seenSize*/) { return old; }

    /// From now on the subviews live in this one of them, which may move with them (scrolling). All
    /// calls about the tree, subviews() and superview() included, act as if it weren't there. Null
    /// lets the view itself take views again, beside the inner one.
    void setInner(View* inner) { inner_ = inner; }

private:
    friend class Animator;
    friend class QuickWindow;

    // What an animation can move, as up to four numbers each. A place is x, y, width, height.
    enum class Moving { Place, Rotation, Zoom, Alpha, Color };
    using Numbers = std::array<double, 4>;
    Numbers target(Moving what) const;
    Numbers seen(Moving what) const;
    void setSeen(Moving what, const Numbers& numbers);
    void moved(Moving what);

    // Work that waits for the next frame, here and somewhere below.
    enum : quint8 { LayoutPass = 1, DrawingPass = 2 };
    void need(quint8 passes);
    void tellAbove();
    bool needsLayoutPass() const { return (needed_ | neededBelow_) & LayoutPass; }
    void drawIfNeeded(double scale, const View* rounded = nullptr);
    void redrawAll();
    static double sharpness(double zoom);

    // Renderers clip to rectangles only, so what reaches into a round corner cuts itself.
    struct Corners {
        QRectF rect; // of the view that clips, in this one
        double radius = 0;
        bool operator==(const Corners&) const = default;
    };
    std::optional<Corners> cornersMet(const View* rounded) const;
    void mayMeetCorners();
    /// Own drawing, null when there is none. What is cut has its background in it too.
    QImage picture(double scale, QRectF& area, const std::optional<Corners>& cut);
    void paintOwn(QPainter& painter, double scale);

    void attach(std::unique_ptr<Gesture> gesture);
    void endLives();
    void leaveSuperview();
    void tellMovedToWindow();
    void resized(const QSizeF& before);
    QTransform toSuperview() const;
    QTransform toTop() const;
    bool isSharp() const; // neither it nor what is around it is zoomed or slanted
    void sharpnessChanged();
    void paintTree(QPainter& painter, double scale);

    View* superview_ = nullptr;
    View* inner_ = nullptr;
    std::vector<View*> subviews_;
    std::vector<std::unique_ptr<Gesture>> gestures_;
    QRectF box_; // the frame without rotation and zoom
    double rotation_ = 0;
    double zoom_ = 1;
    double alpha_ = 1;
    double cornerRadius_ = 0;
    double borderWidth_ = 0;
    QColor borderColor_;
    QColor backgroundColor_{Qt::transparent};
    QColor seenColor_{Qt::transparent};
    Image backgroundPattern_;
    QImage picture_; // own drawing on its way to the scene graph
    QRectF pictureArea_;
    std::optional<Corners> cut_;
    int tag_ = 0;
    int stretch_ = 0;
    quint8 needed_ = LayoutPass | DrawingPass;
    quint8 neededBelow_ = 0;
    bool hasPicture_ = false;
    bool showsOwnNode_ = false;
    bool hidden_ = false;
    bool clips_ = false;
    bool inRounded_ = false; // something around it clips to round corners
    bool layingOut_ = false;
    bool touchable_ = true;
    bool animated_ = false;
    bool inWindow_ = false;
};

} // namespace ui
