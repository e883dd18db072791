/*
 * Tests the store and the lesson host against a service that runs within the test, reached through
 * the platform's HTTP client. The fixture gives each test a home folder of its own, points the
 * "partners" setting at the service and holds the clock, so that timeouts come by Clock::advance
 * and not by waiting. Answers arrive after the call, so a test asks, lets the requests settle and
 * then looks at what its callbacks noted. A restart of the program is played by building the
 * partners or the downloader anew over the same home.
 */
#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>

#include "local-service/http/Service.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/net/HttpClient.h"
#include "platform/partners/LocalPartners.h"
#include "support/WaitFor.h"

using namespace platform;

namespace {

// Callbacks here write to locals by reference, so a test must not leave their scope before this
// returns.
void settle() {
    waitFor([] { return !HttpClient::shared().isBusy(); });
}

class PartnersTest : public testing::Test, public Living {
protected:
    PartnersTest() {
        Clock::hold(QDateTime::currentDateTime());
        setHomeFolder(home.path());
        setSetting("partners", "http://" + service.address());
    }
    ~PartnersTest() override { Clock::release(); }

    QTemporaryDir home;
    local::Service service;
    Partners partners = localPartners();
};

class Store : public PartnersTest {
protected:
    using Transaction = InAppPurchase::Transaction;
    using enum Transaction::State;

    // Plays a restart: open requests end first, so that their answers don't get into the emptied
    // list, and the last settle lets the new store tell of purchases still unfinished.
    void startAnew() {
        settle();
        told.clear();
        partners = localPartners();
        partners.store->observe([this](const Transaction& transaction) { told << transaction; });
        settle();
    }

    QList<Transaction> told;
};

TEST_F(Store, OffersTheProductsThatItKnows) {
    std::optional<QList<InAppPurchase::Product>> offered;
    const auto ask = [&] {
        partners.store->requestProducts({"999", "399.00"},
                                        [&](auto products) { offered = products; });
        settle();
    };
    ask();
    ASSERT_TRUE(offered && offered->size() == 1);
    EXPECT_EQ(offered->first().id, "399.00");
    EXPECT_GT(offered->first().price.toDouble(), 0);

    // offered still holds the first answer here, so it becomes empty only if the refusal is
    // reported as well.
    service.trouble("", {.refuse = true});
    ask();
    EXPECT_FALSE(offered);
}

TEST_F(Store, TellsOfAPurchaseAtEachStartUntilItIsFinished) {
    startAnew();
    partners.store->addPayment("399.00", "order 1");
    settle();
    ASSERT_EQ(told.size(), 1);
    const auto bought = told[0];
    EXPECT_EQ(bought.state, Purchased);
    EXPECT_EQ(bought.productId, "399.00");
    EXPECT_FALSE(bought.receipt.isEmpty());

    startAnew();
    ASSERT_EQ(told.size(), 1);
    EXPECT_EQ(told[0].receipt, bought.receipt);
    EXPECT_EQ(told[0].reference, "order 1");
    // The settle at the head of startAnew lets this reach the service before the next store asks.
    partners.store->finishTransaction(told[0]);
    startAnew();
    EXPECT_TRUE(told.isEmpty());
}

TEST_F(Store, TellsHowAPaymentWithoutPurchaseEnded) {
    startAnew();
    // An answer that can't be read gets a state apart from Failed. takeFirst empties the list for
    // the next round.
    for (const auto& [answer, state] : {std::pair(R"({"cancelled": true})", Cancelled),
                                        {R"({"state": 0})", Failed},
                                        {"rubbish", Unheard}}) {
        service.answer("/partner/store/buy", answer);
        partners.store->addPayment("399.00", "order 1");
        settle();
        ASSERT_EQ(told.size(), 1);
        EXPECT_EQ(told[0].reference, "order 1");
        EXPECT_EQ(told.takeFirst().state, state) << answer;
    }
}

class Lessons : public PartnersTest {
protected:
    // The request is held in a variable until the answer is there, because giving it up cancels
    // it.
    LessonHost::PlayInfo playInfo(const QString& video) {
        LessonHost::PlayInfo told;
        const auto request = partners.lessons->requestPlayInfo(
            account, video, 10s, [&](const LessonHost::PlayInfo& info) { told = info; });
        settle();
        return told;
    }

    static QByteArray fetch(const QVariant& url) {
        QByteArray body;
        HttpClient::shared().send({.url = url.toString()},
                                  [&](const HttpAnswer& answer) { body = answer.body; });
        settle();
        return body;
    }

    void makeDownloader(const QString& video = "C1") {
        downloader = partners.lessons->downloader(account, video, path);
        downloader->progressed.connect(this, [this](double done, qint64) { fraction = done; });
        downloader->finished.connect(this, [this] { end = "finished"; });
        downloader->failed.connect(this, [this](bool) { end = "failed"; });
    }
    // Taking the end out with exchange makes the next call wait for a new one instead of seeing
    // the old.
    std::string outcome() {
        waitFor([this] { return !end.empty(); });
        return std::exchange(end, {});
    }

    // Read after the fixture's constructor has set the home folder, since a derived class
    // initialises its members after its base.
    LessonHost::Account account{setting("lessonAccount"), setting("lessonKey")};
    const QString page = "/partner/lesson/download";
    const QString path = documentsFolder() + "/C1.pcm";
    std::unique_ptr<LessonDownloader> downloader;
    double fraction = 0;
    std::string end;
};

TEST_F(Lessons, PlayInformationNamesTheQualitiesOrWhatIsWrong) {
    const auto info = playInfo("C1").value_or(QVariantMap());
    EXPECT_EQ(info["status"], 0);
    const auto best = info["qualities"].toList().value(1).toMap();
    EXPECT_EQ(best["quality"], info["defaultquality"]);
    // An MP4 file starts with four bytes of length, followed by the type ftyp.
    EXPECT_EQ(fetch(best["playurl"]).mid(4, 4), "ftyp");
    EXPECT_FALSE(service.requests().first().fields.values().contains(account.key));

    EXPECT_EQ(playInfo("other").value_or(QVariantMap())["statusinfo"], "视频不存在");
    account.key = "wrong";
    EXPECT_EQ(playInfo("C1").value_or(QVariantMap())["status"], 1);
}

TEST_F(Lessons, ARequestForPlayInformationTimesOutUnlessItIsCancelled) {
    service.trouble("", {.delay = 100000});
    QStringList told;
    const auto ask = [&](const QString& video) {
        return partners.lessons->requestPlayInfo(account, video, 10s, [&, video](auto info) {
            told << video + (info ? " came" : " failed");
        });
    };
    auto request = ask("C1");
    // Assigning the second request gives up the first, so C1 tells nothing, and C2 fails at 9 + 1
    // = 10 s.
    request = ask("C2");
    Clock::advance(9s);
    EXPECT_TRUE(told.isEmpty());
    Clock::advance(1s);
    EXPECT_EQ(told, QStringList{"C2 failed"});
}

TEST_F(Lessons, ADownloadGoesOnWhereItBrokeAlsoAfterARestart) {
    const auto movie = fetch("http://" + service.address() + "/partner/lesson/files/movie.mp4");
    service.trouble(page, {.cutAt = 50000});
    // Each answer breaks off after 50000 bytes: the first downloader gets to 50000, and a new one
    // goes on from there to 100000.
    for (const double received : {50000, 100000}) {
        makeDownloader();
        downloader->start();
        EXPECT_EQ(outcome(), "failed");
        EXPECT_DOUBLE_EQ(fraction, received / double(movie.size()));
    }
    EXPECT_FALSE(QFile::exists(path));

    service.recover();
    downloader->resume();
    EXPECT_EQ(outcome(), "finished");
    const auto rest = service.requests(page).last().headers;
    EXPECT_EQ(rest["range"], "bytes=100000-");
    EXPECT_TRUE(rest.contains("if-range")); // the film may have changed meanwhile
    EXPECT_EQ(downloader->remoteFileSize(), movie.size());
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly) && file.readAll() == movie);
}

TEST_F(Lessons, ADownloadFailsWhenRefusedOrSilentAndLeavesNothing) {
    makeDownloader("other");
    downloader->start();
    EXPECT_EQ(outcome(), "failed");

    service.trouble(page, {.delay = 100000});
    makeDownloader();
    downloader->setTimeout(20s);
    downloader->start();
    Clock::advance(20s);
    // Advancing the clock has already run the timeout, so end is read without waiting.
    EXPECT_EQ(end, "failed");
    EXPECT_TRUE(QDir(documentsFolder()).isEmpty());
}

} // namespace
