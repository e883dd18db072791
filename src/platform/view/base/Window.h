#pragma once

#include <QImage>
#include <array>
#include <memory>

#include "platform/core/Signal.h"
#include "platform/view/screens/Screen.h"

class QQuickWindow;

namespace ui {

class QuickWindow;
class TouchDispatcher;

/// The one window. It has a logical size in points, drawn as large as the real window allows.
class Window {
public:
    static Window& shared();
    ~Window();

    void show(const QSizeF& points = {375, 667});
    QSizeF size() const;
    void setBackgroundColor(const QColor& color);

    bool isMinimised() const;
    // Also when it is minimised
    void beSeen(); // what the student types for another program gets into no field
    void comeToFront();

    /// The application is active from now on, and in the background while the window is minimised.
    /// One that only loses the keyboard goes on: students take notes beside a lesson.
    void leadLifecycle();

    void setRoot(const ScreenRef& screen); // what the old root presented goes with it
    Screen* root() const { return root_.get(); }
    Screen* topScreen() const; // the one that the student sees in front

    /// Lays a view over its owner's screen and the bars, until it removes itself or the owner goes.
    void showOverlay(const platform::Living* owner, View* view);
    template <class V, class... Arguments>
    V* addOverlay(const platform::Living* owner, Arguments&&... arguments) {
        auto* view = new V(std::forward<Arguments>(arguments)...);
        showOverlay(owner, view);
        return view;
    }
    const View* overlay() const { return layer(Layer::Overlay); }

    View* rootView() const; // everything in the window
    enum class Layer { Screens, FullScreen, Overlay, Dialogs };
    View* layer(Layer layer) const { return layers_[size_t(layer)]; }
    void turnDialogs(double degrees); // to be read by who holds the screen that way

    // Touches as if made by a finger, in points. For tests; real ones take the same way.
    void touchBegan(const QPointF& at);
    void touchMoved(const QPointF& at);
    void touchEnded(const QPointF& at);
    void turnWheel(const QPointF& at, const QPointF& delta);
    void pinch(const QPointF& center, double factor);

    /// The last press has begun something, and so would the second half of a double click.
    void endPress();

    QImage picture(double scale = 2); // of what is shown now
    void renderNow();                 // layout and a frame, for tests
    platform::Signal<> firstFrame;
    platform::Signal<> willDraw; // before each frame; what changes here is already in it

    double pixelsPerPoint() const;
    /// The nearest way of whole pixels. What moves by such ways moves as one picture: texts and
    /// pictures are drawn on whole pixels, and each would get to the next one at a moment of its
    /// own, and tremble against its neighbours.
    double inWholePixels(double points) const;
    QQuickWindow* quickWindow() const;
    TouchDispatcher& touches() const;

private:
    Window();
    void resizeNow(const QSize& size);

    std::unique_ptr<QuickWindow> window_;
    std::array<View*, 4> layers_;
    ScreenRef root_;
};

} // namespace ui
