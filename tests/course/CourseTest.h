#pragma once

#include <gtest/gtest.h>

#include "app/routes/CourseRoutes.h"
#include "support/App.h"

/// 小雨, who has bought the goods 101 (lessons), 102 (live classes) and 103 (papers).
class CourseTest : public testing::Test {
protected:
    CourseTest() { app.pass(1s); } // the first tab comes to rest after its refresh

    int sent(const QString& path) { return int(app.service().requests(path).size()); }
    /// These fields of the last request, joined by blanks.
    std::string last(const QString& path, const QStringList& fields) {
        const auto requests = app.service().requests(path);
        QStringList values;
        for (const auto& field : fields) values << requests.value(requests.size() - 1)[field];
        return values.join(' ').toStdString();
    }
    bool reported(const QString& event, const QString& attribute, const QString& value) {
        return std::ranges::any_of(
            app.service().requests("/partner/analytics/event"),
            [&](const auto& seen) { return seen["name"] == event && seen[attribute] == value; });
    }
    void refuse(const QString& path) {
        app.service().answer(path, R"({"state": 0, "errmsg": "服务繁忙"})");
    }
    void answer(const QString& path, const QString& res) {
        app.service().answer(path, R"({"state": 1, "res": )" + res.toUtf8() + "}");
    }
    static QString inSeconds(int seconds) {
        return QString::number(qint64(platform::Clock::unixTime()) + seconds);
    }

    App& wheel(double by) {
        ui::Window::shared().renderNow(); // it scrolls what has been laid out
        ui::Window::shared().turnWheel({187, 400}, {0, by});
        return app.pass(1s).pass(1s);
    }
    App& drag(double by) {
        hands::drag({187, 350}, {187, 350 + by});
        return app.pass(1s).pass(1s);
    }
    App& back() {
        app.screen()->navigation()->tapBack();
        return app.pass(1s).pass(1s);
    }
    /// The first text that begins so; empty when none does.
    std::string shown(const QString& beginning) {
        for (const auto& text : app.texts()) {
            if (text.startsWith(beginning)) return text.toStdString();
        }
        return {};
    }

    App app{{.signedIn = true}};
};
