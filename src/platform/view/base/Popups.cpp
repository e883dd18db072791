#include "platform/view/base/Popups.h"

#include <QPointerEvent>
#include <QQuickItem>
#include <algorithm>

#include "platform/view/base/QuickWindow.h"

namespace ui {

QList<QWindow*> Popups::all() const {
    return window_.findChildren<QWindow*>(Qt::FindDirectChildrenOnly);
}

void Popups::close() {
    for (auto* popup : all()) popup->hide();
}

bool Popups::eventFilter(QObject* object, QEvent* event) {
    auto* popup = qobject_cast<QQuickWindow*>(object);
    if (!popup) return false;
    switch (event->type()) {
        case QEvent::Show:
        case QEvent::Move:
        case QEvent::Resize:
            keepInside(*popup);
            return false;
        case QEvent::MouseButtonPress:
        case QEvent::TouchBegin:
            ignoresPress_ = isSecondHalf(*static_cast<QPointerEvent*>(event));
            [[fallthrough]];
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseButtonRelease:
        case QEvent::TouchUpdate:
        case QEvent::TouchEnd:
            event->accept();
            return ignoresPress_;
        default:
            return false;
    }
}

/// A list that is longer than the window shows its end, as what stands first is mostly chosen
/// already; the keys lead back there. What is wider keeps its width, or the columns of a calendar
/// would cover each other. The content is built without type information, which the sanitiser would
/// take for a broken object.
__attribute__((no_sanitize("vptr"))) void Popups::keepInside(QQuickWindow& popup) const {
    const QSize room = window_.size();
    for (auto* content : popup.contentItem()->childItems()) {
        content->setHeight(std::min<double>(content->height(), room.height()));
    }
    const QSize size = popup.size().boundedTo(room);
    popup.setGeometry({{std::clamp(popup.x(), 0, room.width() - size.width()),
                        std::clamp(popup.y(), 0, room.height() - size.height())},
                       size});
}

/// A double click on a field, whose list may have come under the pointer.
bool Popups::isSecondHalf(const QPointerEvent& press) const {
    const QPointF inWindow = window_.mapFromGlobal(press.points().first().globalPosition());
    return window_.isSecondHalf(window_.toPoints(inWindow), press.timestamp());
}

} // namespace ui
