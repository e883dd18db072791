#pragma once

#include <gtest/gtest.h>

#include "support/Hands.h"
#include "ui/Artwork.h"

using namespace std::chrono_literals;
using platform::Clock;
using ui::Window;

/// An empty white page to put widgets on, on a clock that stands still unless a test moves it.
struct Page : testing::Test {
    Page() {
        static const bool drawn = (artwork::addAll(), true);
        (void)drawn;
        Clock::hold(QDateTime(QDate(2018, 3, 1), QTime(8, 0)));
        show({320, 568});
    }
    ~Page() override {
        page->removeFromSuperview();
        Clock::advance(1s);
    }

    void show(const QSizeF& size) {
        window.show(size);
        page->setFrame(window.rootView()->bounds());
    }

    /// The front-most view that shows the text; null when none does.
    static ui::View* find(const QString& text, ui::View* in = Window::shared().rootView()) {
        if (in->isHidden() || !in->isTouchable()) return in->shownText() == text ? in : nullptr;
        for (auto view = in->subviews().rbegin(); view != in->subviews().rend(); ++view) {
            if (auto* found = find(text, *view)) return found;
        }
        return in->shownText() == text ? in : nullptr;
    }
    void tap(const QString& text) {
        window.renderNow();
        auto* view = find(text);
        ASSERT_TRUE(view) << text.toStdString();
        hands::tap(view->convertTo(nullptr, view->bounds().center()));
    }
    /// Lets time pass as it does on a screen, frame by frame.
    void watch(Clock::duration time) {
        for (const auto end = Clock::now() + time; Clock::now() < end;) {
            Clock::advance(std::min<Clock::duration>(20ms, end - Clock::now()));
            window.renderNow();
        }
    }

    Window& window = Window::shared();
    ui::View* page = window.layer(Window::Layer::Screens)->add<ui::View>();
};
