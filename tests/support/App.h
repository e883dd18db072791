#pragma once

#include <QTemporaryDir>
#include <memory>

#include "app/AppDelegate.h"
#include "app/routes/Screens.h"
#include "local-service/http/Service.h"
#include "support/Hands.h"

using namespace std::chrono_literals;

/// The whole application with the local service, on a clock that stands still unless a test moves
/// it: driven by what is seen on its screen. One at a time; a second one starts with what the first
/// left on disk.
class App {
public:
    struct Start {
        bool signedIn = false;  // as 小雨, who has completed her exam target
        bool introduced = true; // false: the first start ever
        bool launched = true;   // false: the launch animation has just begun
        QVariantMap push{};     // opened from this message
        QSizeF screen{375, 667};
    };
    App() : App(Start()) {}
    explicit App(const Start& start);
    ~App();

    local::Service& service() { return *service_; }
    /// As a new process would find what is on disk; launch() stops at the first frame.
    App& restart(const QVariantMap& push = {}) { return launch(push).passSplash(); }
    App& launch(const QVariantMap& push = {});

    // What the student does. Each waits until the application has nothing left to do.
    App& tap(const QString& text); // on what shows the text
    App& tap(const QPointF& at);
    /// Leaves the page before the service answers there, and doesn't wait for that.
    App& tapAndLeave(const QString& text, const QString& path);
    App& type(const QString& field, const QString& text); // known by its placeholder or its text
    template <class Route>
    App& open(const Route& route) { // as a link does, from the screen in front
        screen()->pushWithoutTabBar(screens::make(route));
        return pass(1s).pass(1s);
    }
    App& pass(platform::Clock::duration time);
    App& settle();
    App& until(const std::function<bool()>& condition); // for web pages, which take their own time

    // What the student sees
    QStringList texts() const; // from back to front
    bool shows(const QString& text) const { return texts().contains(text); }
    ui::View* find(const QString& text) const; // null when it can't be seen
    QString toast() const;                     // null when there is none
    bool busy() const;
    LXViewController* screen() const;           // the one in front
    QString screenName() const;                 // of its class
    const App& save(const QString& file) const; // as a picture, to look at

private:
    App& passSplash() { return pass(4s).pass(8s); }

    std::unique_ptr<local::Service> service_;
    std::unique_ptr<AppDelegate> delegate_;
    platform::Clock::time_point kitsAt_; // how far the kits' clock has followed
};
