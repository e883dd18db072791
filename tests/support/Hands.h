#pragma once

#include <gtest/gtest.h>

#include <QClipboard>
#include <QCoreApplication>
#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QQuickWindow>

#include "platform/core/Clock.h"
#include "platform/net/HttpClient.h"
#include "platform/view/base/Window.h"
#include "support/WaitFor.h"

/// What a student does with finger and keyboard, on a held clock.
namespace hands {

using namespace std::chrono_literals;

inline void tap(const QPointF& at) {
    auto& window = ui::Window::shared();
    window.touchBegan(at);
    platform::Clock::advance(50ms);
    window.touchEnded(at);
}

/// For comparisons that can be read when they fail.
inline std::string joined(const QStringList& texts) { return texts.join(", ").toStdString(); }

/// Slowly, the finger has stopped before it leaves the glass.
inline void drag(const QPointF& from, const QPointF& to, bool letsGo = true) {
    auto& window = ui::Window::shared();
    window.touchBegan(from);
    for (int step = 1; step <= 20; ++step) {
        platform::Clock::advance(16ms);
        window.touchMoved(from + (to - from) * step / 20);
    }
    platform::Clock::advance(300ms);
    window.touchMoved(to);
    if (letsGo) window.touchEnded(to);
}

inline void flick(const QPointF& from, const QPointF& to) {
    auto& window = ui::Window::shared();
    window.touchBegan(from);
    for (int step = 1; step <= 5; ++step) {
        platform::Clock::advance(16ms);
        window.touchMoved(from + (to - from) * step / 5);
    }
    window.touchEnded(to);
}

inline void press(int key, const QString& text = {}, Qt::KeyboardModifiers modifiers = {}) {
    for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QKeyEvent event(type, key, modifiers, text);
        QCoreApplication::sendEvent(ui::Window::shared().quickWindow(), &event);
    }
}

inline void type(const QString& text) {
    for (const QChar letter : text) press(0, letter);
}

inline void paste(const QString& text) {
    QGuiApplication::clipboard()->setText(text);
    press(Qt::Key_V, {}, Qt::ControlModifier);
}

/// Through an input method: first shown while it is composed, then taken over.
inline void compose(const QString& shown, const QString& taken) {
    QInputMethodEvent composing(shown, {});
    QCoreApplication::sendEvent(QGuiApplication::focusObject(), &composing);
    QInputMethodEvent done;
    done.setCommitString(taken);
    QCoreApplication::sendEvent(QGuiApplication::focusObject(), &done);
}

/// Waits until nothing is under way, neither in the background nor from the service.
inline void settle() {
    const auto isQuiet = [] {
        for (int pass = 0; pass < 3; ++pass) {
            platform::waitForBackground();
            platform::Clock::advance(0ms);
            if (platform::HttpClient::shared().isBusy()) return false;
        }
        return true;
    };
    EXPECT_TRUE(happensWithin(20s, isQuiet)) << "a request never ended";
}

} // namespace hands
