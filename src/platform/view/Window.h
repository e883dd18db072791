#pragma once

#include <QImage>
#include <QQuickWindow>
#include <memory>

#include "platform/core/Signal.h"
#include "platform/view/Screen.h"

namespace ui {

/// The one window. It has a logical size in points, drawn as large as the real window allows.
class Window {
public:
    static Window& shared();
    ~Window();

    void show(const QSizeF& points = {375, 667});
    QSizeF size() const;
    void setBackgroundColor(const QColor& color);

    void setRoot(ScreenRef screen); // what the old root presented goes with it
    Screen* root() const { return root_.get(); }
    Screen* topScreen() const; // the one that the student sees in front

    /// Laid over all screens; the views of a later call lie on top.
    View* overlay();
    View* rootView() const; // everything in the window

    // Touches as if made by a finger, in points. For tests; real ones take the same way.
    void touchBegan(const QPointF& at);
    void touchMoved(const QPointF& at);
    void touchEnded(const QPointF& at);

    QImage picture(double scale = 2); // of what is shown now
    void renderNow();                 // layout and a frame, for tests
    platform::Signal<> firstFrame;
    platform::Signal<> willDraw; // before each frame

    QQuickWindow* quickWindow() const;

private:
    Window();
    friend class Screen;
    struct Private;
    std::unique_ptr<Private> private_;
    ScreenRef root_;
};

} // namespace ui
