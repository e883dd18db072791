#include <QGenericPlugin>
#include <QGuiApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocalServer>
#include <QLocalSocket>
#include <QTimer>

#include "platform/view/base/QuickWindow.h"
#include "support/Seen.h"

namespace {

/// In an animation a view has its new values at once, and its item follows.
bool isOnItsWay(const ui::View& view) {
    const QQuickItem& item = view;
    const auto way = item.position() + item.boundingRect().center() - view.center();
    return way.manhattanLength() > 1 || std::abs(item.opacity() - view.alpha()) > 0.01 ||
           std::abs(item.scale() - view.zoom()) > 0.01 ||
           std::abs(item.rotation() - view.rotation()) > 0.01;
}

QJsonArray seenViews(ui::View& root) {
    QJsonArray views;
    QList<const ui::View*> moving;
    seen::visitShown(&root, [&](const ui::View* view) {
        if (view != &root && isOnItsWay(*view)) moving << view;
        const auto place = view->mapRectToItem(&root, view->boundingRect());
        if (!seen::isUncovered(*view, place, root)) return;
        const auto inWindow = root.mapRectToScene(place & root.bounds()).toRect();
        const bool moves = std::ranges::any_of(
            moving, [view](auto* each) { return each == view || each->isAncestorOf(view); });
        views << QJsonObject{
            {"kind", seen::nameOf(typeid(*view))},
            {"text", view->shownText()},
            {"place", QJsonArray{inWindow.x(), inWindow.y(), inWindow.width(), inWindow.height()}},
            {"moves", moves}};
    });
    return views;
}

/// Tells whoever connects to its socket what the window shows. It only reads.
class Onlooker : public QLocalServer {
public:
    explicit Onlooker(const QString& path) {
        removeServer(path);
        listen(path);
        connect(this, &QLocalServer::newConnection, [this] {
            auto* socket = nextPendingConnection();
            connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
            // Behind the frame that is due: what scrolls is then never seen twice in one place,
            // however seldom the application gets its turn.
            QTimer::singleShot(20, Qt::PreciseTimer, socket, [this, socket] {
                socket->write(QJsonDocument(look()).toJson(QJsonDocument::Compact) + '\n');
            });
        });
    }

private:
    QJsonObject look() {
        for (auto* each : QGuiApplication::topLevelWindows()) {
            if (seen::nameOf(typeid(*each)) != "QuickWindow" || !each->isExposed()) continue;
            auto* window = static_cast<ui::QuickWindow*>(each);
            window->installEventFilter(this);
            return {{"window", qint64(window->winId())},
                    {"x", window->x()},
                    {"y", window->y()},
                    {"hasKeyboard", window->isActive()},
                    {"takesTouches", !window->touches().isBlocked()},
                    {"inputs", inputs_},
                    {"composed", window->focusObject()->property("preeditText").toString()},
                    {"views", seenViews(*window->root())}};
        }
        return {};
    }

    bool eventFilter(QObject*, QEvent* event) override {
        const auto type = event->type();
        const bool isKey =
            type == QEvent::KeyPress && !static_cast<QKeyEvent*>(event)->text().isEmpty();
        if (isKey || type == QEvent::MouseButtonRelease || type == QEvent::Wheel) ++inputs_;
        return false;
    }

    int inputs_ = 0; // clicks, turns of the wheel and characters that have arrived
};

} // namespace

/// Qt loads it into any program that is started with QT_QPA_GENERIC_PLUGINS=onlooker:SOCKET.
class OnlookerPlugin : public QGenericPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QGenericPluginFactoryInterface_iid FILE "Onlooker.json")

public:
    QObject* create(const QString&, const QString& socket) override { return new Onlooker(socket); }
};

#include "Onlooker.moc"
