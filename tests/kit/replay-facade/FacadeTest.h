/*
 * Gives the replay tests a local site, a downloader that reports to the fixture, and time that
 * moves only when a test says so. A test asks for a replay with add() or added(), then calls
 * pass() or hear() to let a download run, and reads the outcome from results, item and heard.
 */
#pragma once

#include <gmock/gmock.h>

#include <QDir>
#include <QFile>

#include "kit/replay-facade/VodDownLoader.h"
#include "local-service/http/Service.h"
#include "platform/core/Files.h"
#include "support/Hands.h"
#include "support/kit/KitClock.h"

using namespace std::chrono_literals;

/// The replay site and a downloader, on held clocks and without a window.
class FacadeTest : public testing::Test, public platform::Living, public VodDownLoadDelegate {
protected:
    FacadeTest() {
        platform::Clock::hold(QDateTime::currentDateTime());
        KitClock::hold();
    }

    // The number selects the sample on the site. With oldVersion set, the login goes to loginVod
    // and not to loginVodEnhanced.
    vodItem loginTo(const QString& number) const {
        return {.domain = service->address(),
                .number = number,
                .loginName = "小雨",
                .vodPassword = "654321",
                .loginPassword = "",
                .serverType = "training",
                .oldVersion = true};
    }

    int add(const vodItem& login) {
        downloader.addItem(login, 1);
        hands::settle();
        // Needs an answer to have come by now, as back() on an empty list is undefined.
        return results.back();
    }
    downItem added(const QString& number) {
        EXPECT_EQ(add(loginTo(number)), VodSuccess);
        return item.value_or(downItem());
    }

    // Moves both clocks together in steps of 50 ms and lets all that became due finish before the
    // next step. A time between two steps is rounded up, so 120 ms passes 150.
    void pass(std::chrono::milliseconds time) {
        for (constexpr auto step = 50ms; time > 0ms; time -= step) {
            KitClock::jump(step);
            platform::Clock::advance(step);
            do hands::settle();
            while (KitClock::settle());
            passed(step);
        }
    }
    virtual void passed(std::chrono::milliseconds) {}

    /// Lets time pass until a delegate has heard that.
    testing::AssertionResult hear(const QString& event) {
        // Answers at once if the event was heard earlier, since heard is never emptied here. After
        // more than 60 s of held time it gives up and lists what did come.
        for (auto time = 0ms; !heard.contains(event); time += 50ms) {
            if (time > 60s) return testing::AssertionFailure() << "only " << hands::joined(heard);
            pass(50ms);
        }
        return testing::AssertionSuccess();
    }

    static QString document(const QString& path) {
        return platform::documentsFolder() + "/" + path;
    }
    static void write(const QString& path, const QByteArray& content = "x") {
        QDir().mkpath(QFileInfo(path).path());
        ASSERT_TRUE(platform::replaceFile(path, content));
    }

    void onAddItemResult(int result, const std::optional<downItem>& found) override {
        results.push_back(result);
        // A failure brings no item, so the one from an earlier success doesn't linger.
        item = found;
    }
    void onDLStart(const QString& id) override { heard << "start " + id; }
    void onDLFinish(const QString& id) override { heard << "finish " + id; }
    void onDLError(const QString& id, int) override { heard << "error " + id; }
    void onDLStop(const QString& id) override { heard << "stop " + id; }

    // Declared before the downloader and so destroyed after it, which keeps the site up as long as
    // the downloader exists.
    std::optional<local::Service> service{std::in_place};
    VodDownLoader downloader{this};
    std::vector<int> results;
    std::optional<downItem> item;
    QStringList heard;
};
