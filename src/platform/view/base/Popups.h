#pragma once

#include <QObject>

class QPointerEvent;
class QQuickWindow;
class QWindow;

namespace ui {

class QuickWindow;

/// The lists and calendars of web pages. The engine makes each a window within the application's,
/// which gets what is pressed there, and places it where the screen has room.
class Popups : public QObject {
public:
    explicit Popups(QuickWindow& window) : window_(window) {}

    void watch(QObject* added) { added->installEventFilter(this); } // it is no window yet
    bool areOpen() const { return !all().isEmpty(); }
    void close();
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    QList<QWindow*> all() const;
    void keepInside(QQuickWindow& popup) const;
    bool isSecondHalf(const QPointerEvent& press) const;

    QuickWindow& window_;
    bool ignoresPress_ = false;
};

} // namespace ui
