/*
 * Checks what commands have in common, using bare ones that send to the loopback server: what the
 * caller is told, what the request carries, and what an answer does to the session, the stored
 * answers and the pages of a list. A request reports twice, once with its result and once that it
 * has ended, and a refusal with state -100000 ends without a result. Which sign-in a request
 * belongs to is settled when it is sent, so many tests change the session between the sending and
 * the answer. The paging tests keep one command for several calls, since it remembers where the
 * next page starts.
 */
#include "ApiTest.h"
#include "api/account/LXHelpCommand.h"
#include "api/account/LXLoginCommand.h"
#include "api/account/LXUserDataCommand.h"
#include "api/client/DeviceIdentity.h"
#include "api/client/LXAPIManager.h"
#include "api/misc/LXTextCommand.h"
#include "platform/core/Clock.h"
#include "platform/core/Keyring.h"
#include "platform/core/Secrets.h"
#include "platform/core/Text.h"

using namespace std::chrono_literals;

namespace {

/// Commands of no feature in particular.
class AnyCommand : public LXCommand<> {
public:
    AnyCommand() : LXCommand("/any") {}
};
// With LXNoInput a GET goes out without any field, even without the `_t` that AnyCommand sends.
class SilentCommand : public LXCommand<LXNoInput> {
public:
    SilentCommand() : LXCommand("/any") {}
};

class CommandTest : public ApiTest {
protected:
    // Gives the results in the order the caller saw them, or an empty list if the request ended
    // without one.
    QStringList get() {
        return outcome(
            [](auto completion) { AnyCommand().startGetWithComplete(std::move(completion)); });
    }
    // beginSigningIn() makes this a new sign-in, even when the cookie has the same value as
    // before. A cookie that is merely renewed by an answer leaves the present sign-in running.
    static void signIn(const QByteArray& value) {
        QNetworkCookie cookie("YFE_pfyp", value);
        cookie.setDomain("127.0.0.1");
        platform::CookieStore::shared().set(cookie);
        UserDataCenter::beginSigningIn();
    }
    // Can give two results: the answer stored under "any", if there is one, and then the one from
    // the service.
    QStringList getCached() {
        return outcome(
            [](auto completion) { AnyCommand().startCacheName("any", std::move(completion)); });
    }
};

TEST_F(CommandTest, AnAnswerReachesItsCallerAlsoWhenTheCommandIsGone) {
    answers_["/misc/text/get"] = {.body = R"({"state": "2", "res": {"text": "你好", "more": 5}})"};
    QString text, more;
    // The command is a temporary and gone at the end of this statement, before the wait below lets
    // the answer in. The callback must therefore not depend on it.
    LXTextCommand().getTextWithPosition("a+b &", [&](auto* output, bool failed) {
        EXPECT_FALSE(failed);
        text = output->text;
        more = output->res["more"].toString();
    });
    // The string is null until the callback assigns it, so it doubles as the sign that the answer
    // has come.
    waitFor([&] { return !text.isNull(); });
    EXPECT_EQ(text, "你好");
    EXPECT_EQ(more, "5");
    EXPECT_EQ(requests_[0]["position"], "a+b &");
}

TEST_F(CommandTest, TheStateDecidesAboutSuccess) {
    // "failed" means that an answer was read and its state is not a positive number; "nothing"
    // means that there was no answer to read. So {} counts as failed, but a bare 5, a missing
    // bracket or an HTTP error as nothing. The content type matters too: the same good body is
    // accepted as image/gif and refused as application/json.
    const struct {
        local::Answer answer;
        QString outcome;
    } cases[] = {
        {{.body = R"({"state": 1})"}, "ok"},
        {{.body = R"({"state": "5123"})"}, "ok"},
        {{.body = R"({"state": 0, "errmsg": "no"})"}, "failed"},
        {{.body = R"({"state": -1})"}, "failed"},
        {{.body = R"({"state": {}})"}, "failed"},
        {{.body = "{}"}, "failed"},
        {{.type = "image/gif", .body = R"({"state": 1})"}, "ok"},
        {{.type = "application/json", .body = R"({"state": 1})"}, "nothing"},
        {{.status = 404, .body = R"({"state": 1})"}, "nothing"},
        {{.status = 500}, "nothing"},
        {{.body = R"({"state": 1)"}, "nothing"},
        {{.body = "<html>welcome to this hotel</html>"}, "nothing"},
        {{.body = "5"}, "nothing"},
        {{.body = ""}, "nothing"},
    };
    for (const auto& [answer, expected] : cases) {
        answers_["/any"] = answer;
        EXPECT_EQ(get().join(' '), expected) << answer.body.toStdString();
    }
    server_.setTrouble("/any", {.refuse = true});
    EXPECT_EQ(get().join(' '), "nothing");
    answers_["/any"] = {.body = R"({"state": 1, "errmsg": "half of it"})"};
    // Cut off on the way, a body that would be a success counts as no answer at all.
    server_.setTrouble("/any", {.cutAt = 12});
    EXPECT_EQ(get().join(' '), "nothing");
}

TEST_F(CommandTest, ASilentServiceIsGivenUpAfterHalfAMinute) {
    // Time stands still from here and moves only by advance(), so half a minute passes without
    // waiting for it.
    platform::Clock::hold(QDateTime::currentDateTime());
    server_.setTrouble("", {.delay = 3600 * 1000});
    QStringList seen;
    AnyCommand().startGetWithComplete(
        {[&](auto* output, bool) { seen << (output ? "answer" : "nothing"); },
         [&] { seen << "ended"; }});
    // The request has to be under way before the clock moves.
    waitFor([&] { return !requests_.isEmpty(); });
    platform::Clock::advance(29s);
    EXPECT_TRUE(seen.isEmpty());
    // The limit is met at exactly 29 + 1 = 30 seconds. The caller hears of the end first and of
    // the missing answer after it.
    platform::Clock::advance(1s);
    EXPECT_EQ(seen.join(' '), "ended nothing");
    // Without this the tests that follow would run on a stopped clock.
    platform::Clock::release();
}

TEST_F(CommandTest, EveryRequestSaysWhoAsks) {
    auto& user = UserDataCenter::defaultCenter();
    // Three cases for a header: a value is sent, an empty string is sent as an empty header, and a
    // null string leaves the header out.
    user.schid = "17";
    user.speid = "";
    user.year = QString();
    get();
    const auto& headers = requests_.last().headers;
    EXPECT_EQ(headers["qp-apptype"], "21");
    EXPECT_EQ(headers["qp-appvers"], "5");
    EXPECT_EQ(headers["qp-appver"], "2.1");
    EXPECT_EQ(headers["qp-sysver"], "9.3");
    EXPECT_EQ(headers["qp-sysdev"], "Phone 7");
    EXPECT_EQ(headers["qp-appchg"], "AppStore");
    EXPECT_EQ(headers["qp-uuid"].size(), 32);
    EXPECT_EQ(headers["user-agent"], "Corvina VozUre/1.0 (Corvina-IOS/2.1;  iOS/9.30; Phone 7");
    EXPECT_EQ(headers["qp-schid"], "17");
    EXPECT_TRUE(headers.contains("qp-speid"));
    EXPECT_FALSE(headers.contains("qp-year"));
    // The signature belongs to forms; this request is a GET.
    EXPECT_FALSE(headers.contains("qp-ukey"));
}

TEST_F(CommandTest, ANewInstallationIsTheDeviceThatTheKeyringRemembersFromItsFirstRequest) {
    struct : platform::Keyring {
        // Answers at once and from memory, so the identity is known before the first request
        // leaves. Writing is ignored.
        void read(const QString&, Read done) override { done(Answer::Found, "earlier"); }
        void write(const QString&, const QByteArray&, std::function<void(bool)>) override {}
    } static keyring;
    // The keyring is static because the store opened on it may use it beyond the end of this test.
    platform::SecretStore::open("device", keyring);
    get();
    EXPECT_EQ(requests_.last().headers["qp-uuid"], "earlier");
}

TEST_F(CommandTest, OnlyAGetCarriesTheTimeAndOnlyAFormIsSigned) {
    // 1514764800600 ms are 1514764800.6 s, and the expected `_t` is 1514764801: the time is
    // rounded, not cut off.
    platform::Clock::hold(QDateTime::fromMSecsSinceEpoch(1514764800600));
    get();
    EXPECT_EQ(requests_.last().fields, (QMap<QString, QString>{{"_t", "1514764801"}}));
    platform::Clock::release();

    outcome([](auto completion) { SilentCommand().startGetWithComplete(std::move(completion)); });
    EXPECT_TRUE(requests_.last().fields.isEmpty());

    outcome([](auto completion) { AnyCommand().startPostWithComplete(std::move(completion)); });
    EXPECT_EQ(requests_.last().method, "POST");
    EXPECT_TRUE(requests_.last().fields.isEmpty());
    // The expected signature is the MD5 of the device's identity, the MD5 of the field values and
    // the salt, joined by commas. Without fields the inner MD5 is that of an empty text.
    const auto md5 = [](const QString& text) { return platform::md5(text.toUtf8()); };
    EXPECT_EQ(requests_.last().headers["qp-ukey"],
              md5(getUUID() + "," + md5("") + ",abcdefghijklmnopqr"));
    // The values go in by the order of their keys, and the keys themselves don't: A, b, c give
    // "一", "2" and an empty value, hence "一,2," with its comma at the end.
    EXPECT_EQ(getUKey({{"b", 2}, {"A", "一"}, {"c", ""}}),
              md5(getUUID() + "," + md5("一,2,") + ",abcdefghijklmnopqr"));
}

TEST_F(CommandTest, ANewerServiceAsksForAnUpdateWhateverItAnswers) {
    // Text and numbers count alike. 5.9 raises no alert and 6 does, so the fraction plays no part.
    const QMap<QByteArray, int> alerts{
        {"5", 0}, {"\"5.9\"", 0}, {"6", 1}, {"\"6\"", 1}, {"null", 0}};
    for (auto version = alerts.begin(); version != alerts.end(); ++version) {
        // State 0 makes the request fail, which must not keep the alert from showing.
        answers_["/any"] = {.body = R"({"state": 0, "version": )" + version.key() + "}"};
        updateAlerts_ = 0;
        get();
        EXPECT_EQ(updateAlerts_, *version) << version.key().toStdString();
    }
}

TEST_F(CommandTest, AnExpiredSignInEndsEveryRequestAndOpensTheGate) {
    signIn("old");
    answers_["/any"] = {.body = R"({"state": -100000, "errmsg": "请登录", "version": 6})"};
    int ended = 0, completed = 0;
    // All three leave under the same sign-in and are refused. Each must report its end, or a
    // caller would wait forever, but none delivers a result.
    for (int i = 0; i < 3; ++i)
        AnyCommand().startGetWithComplete({[&](auto*, bool) { ++completed; }, [&] { ++ended; }});
    waitFor([&] { return ended == 3; });
    EXPECT_EQ(completed, 0);
    // At least once, since the first refusal already ends the session that the other two belong
    // to.
    EXPECT_GE(gates_, 1);
    EXPECT_GE(updateAlerts_, 1);
    EXPECT_TRUE(UserDataCenter::session().isEmpty());

    // A late answer to the old sign-in doesn't end the new one.
    signIn("old");
    gates_ = 0;
    ended = 0;
    AnyCommand().startPostWithComplete({[&](auto*, bool) { ++completed; }, [&] { ++ended; }});
    // Comes before the wait, so the refusal of the request above is handled when the new sign-in
    // is already in place.
    signIn("new");
    waitFor([&] { return ended == 1; });
    EXPECT_EQ(completed, 0);
    EXPECT_EQ(gates_, 0);
    EXPECT_EQ(UserDataCenter::session(), "new");

    // Nor does the cookie of a guest, which comes with the refusal, pass for a new sign-in.
    answers_["/any"].headers = {{"Set-Cookie", "YFE_pfyp=guest"}};
    get();
    // The counter was still 0, so this is the one refusal of the present sign-in. The session is
    // empty because the guest's cookie was not kept.
    EXPECT_EQ(gates_, 1);
    EXPECT_TRUE(UserDataCenter::session().isEmpty());
}

TEST_F(CommandTest, NothingThatWasAskedUnderAnEndedSignInIsStored) {
    // The same answer serves all three paths: it is a success, names another user and brings a new
    // cookie, so whatever is wrongly stored shows.
    answers_["/user/info/my"] = answers_["/user/login"] =
        answers_["/any"] = {.body = R"({"state": 1, "res": {"uid": "1"}})",
                            .headers = {{"Set-Cookie", "YFE_pfyp=renewed"}}};
    auto& user = UserDataCenter::defaultCenter();
    // The old sign-in ends in two ways: by signing out, with an empty session after it, and by a
    // new sign-in.
    for (const QByteArray next : {"", "new"}) {
        signIn("old");
        LXUserDataCommand().getMyInfo([](auto*, bool) { ADD_FAILURE() << "the caller is told"; });
        AnyCommand().startCacheName("any", [](auto*, bool) {});
        next.isEmpty() ? UserDataCenter::endSession() : signIn(next);
        // Writes a record after the requests have left. A late answer with uid 1 would overwrite
        // it.
        user.updateUserDataToFileWith({{"uid", "2"}});
        waitForRequests();
        // Read back from the file, so that the check covers the disk and not only the memory.
        user.readUserDataFromFile();
        EXPECT_EQ(user.uid, "2");
        EXPECT_EQ(UserDataCenter::session(), next);
    }
    // A single "ok" comes from the service. Had an answer from the loop been stored, there would
    // be two.
    EXPECT_EQ(getCached().join(' '), "ok");

    // Nor does a sign-in that somebody else has overtaken.
    UserDataCenter::endSession();
    // Sent while nobody is signed in and overtaken by the next line, so its caller isn't told and
    // its uid isn't stored.
    LXLoginCommand().requestWithDictionary({}, [](auto*, bool) { ADD_FAILURE(); });
    signIn("new");
    waitForRequests();
    EXPECT_EQ(user.uid, "2");
    EXPECT_EQ(UserDataCenter::session(), "new");

    // One whose cookie is renewed, by whichever answer, hasn't ended.
    server_.setTrouble("/user/info/my", {.delay = 100});
    LXUserDataCommand().getMyInfo([](auto*, bool) {});
    get();
    EXPECT_EQ(UserDataCenter::session(), "renewed");
    waitForRequests();
    EXPECT_EQ(user.uid, "1");
}

TEST_F(CommandTest, ALateRefusalLeavesTheSameSessionAloneThatWasGivenAgain) {
    signIn("session");
    answers_["/any"] = {.body = R"({"state": -100000})"};
    // Long enough for the refusal of get() and the second sign-in to come first.
    server_.setTrouble("/late", {.delay = 200});
    answers_["/late"] = answers_["/any"];
    bool ended = false;
    class LateCommand : public LXCommand<> {
    public:
        LateCommand() : LXCommand("/late") {}
    };
    LateCommand().startPostWithComplete({[](auto*, bool) {}, [&] { ended = true; }});
    get();
    // Signs in with the same cookie value again, so comparing values could not tell the two
    // sessions apart. The count of 1 below is from get() alone.
    signIn("session");
    waitFor([&] { return ended; });
    EXPECT_EQ(gates_, 1);
    EXPECT_EQ(UserDataCenter::session(), "session");
}

TEST_F(CommandTest, TheLateAnswerToAGuestSetsNoCookie) {
    answers_["/any"] = {.body = R"({"state": 1})", .headers = {{"Set-Cookie", "YFE_pfyp=guest"}}};
    const auto seen = outcome([](auto completion) {
        AnyCommand().startGetWithComplete(std::move(completion));
        // Runs after the request has left and before outcome() starts to wait. The caller still
        // gets the answer; only its cookie is dropped.
        signIn("new");
    });
    EXPECT_EQ(seen.join(' '), "ok");
    EXPECT_EQ(UserDataCenter::session(), "new");
}

TEST_F(CommandTest, StoredAnswersComeFirstAndOnlyGoodOnesAreStored) {
    answers_["/any"] = {.body = R"({"state": 1, "res": {"from": "first"}})"};
    EXPECT_EQ(getCached().join(' '), "ok");
    answers_["/any"] = {.body = R"({"state": 0})"};
    // The stored success comes first, then the failure from the service. The next call shows "ok"
    // first again, so the failure didn't replace what was stored.
    EXPECT_EQ(getCached().join(' '), "ok failed");
    answers_["/any"] = {.status = 500};
    EXPECT_EQ(getCached().join(' '), "ok nothing");
    // From here on only stored answers can be had.
    server_.close();

    QString from;
    bool ended = false;
    AnyCommand().startCacheName("any", {[&](auto* output, bool) {
                                            // Called a second time without an output, when the
                                            // service can't be reached.
                                            if (output) from = output->res["from"].toString();
                                        },
                                        [&] { ended = true; }});
    waitFor([&] { return ended; });
    EXPECT_EQ(from, "first");

    ended = false;
    QStringList other;
    AnyCommand().startCacheName(
        "other", {[&](auto* output, bool) { other << (output ? "stored" : "nothing"); },
                  [&] { ended = true; }});
    waitFor([&] { return ended; });
    EXPECT_EQ(other.join(' '), "nothing");
}

TEST_F(CommandTest, WithoutACallerNothingIsDoneWithTheAnswer) {
    answers_["/any"] = {.body = R"({"state": -100000, "version": 9})"};
    bool ended = false;
    AnyCommand command;
    // The refusal and the version 9 would open the gate and raise the alert if anybody listened.
    // The command is kept here to show that not even its output was filled.
    command.startGetWithComplete({nullptr, [&] { ended = true; }});
    waitFor([&] { return ended; });
    EXPECT_EQ(gates_ + updateAlerts_, 0);
    EXPECT_EQ(command.output->state, 0);
}

TEST_F(CommandTest, AnUploadCarriesItsFileAndIsRefusedLikeAnyOther) {
    const auto path = home_.filePath("a.jpg");
    // The line break and the dashes resemble the borders of a multipart body, and the zero byte
    // would end a C string, hence the explicit length.
    const QByteArray picture("\xFF\xD8\r\n--\0 bytes", 12);
    platform::replaceFile(path, picture);
    const auto upload = [](const QString& path) {
        return [=](auto completion) {
            AnyCommand().startUploadFilePath(path, "fileData", std::move(completion));
        };
    };
    answers_["/any"] = {.body = R"({"state": -100000})"};
    // Empty rather than "nothing": a refused upload ends without telling its caller a result.
    EXPECT_EQ(outcome(upload(path)).join(' '), "");
    EXPECT_EQ(gates_, 1);
    EXPECT_EQ(requests_.last().files["fileData"], picture);
    EXPECT_TRUE(requests_.last().body.contains("filename=\"a.jpg\""));
    EXPECT_TRUE(requests_.last().body.contains("Content-Type: image/jpeg"));

    requests_.clear();
    // A file that can't be read ends the call before anything is sent.
    EXPECT_EQ(outcome(upload(home_.filePath("missing"))).join(' '), "nothing");
    EXPECT_TRUE(requests_.isEmpty());
}

class PageTest : public ApiTest {
protected:
    /// Asks for a page and returns where it starts, once the request is over.
    QString page(bool refresh, const QByteArray& answer = R"({"state": 1})") {
        answers_["/misc/faq/list"] = {.body = answer};
        outcome(
            [&](auto completion) { help_.getHelpListWithRefresh(refresh, std::move(completion)); });
        return requests_.last()["skip"];
    }
    // One object for the whole test, because the position of the next page is kept in it.
    LXHelpCommand help_;
};

TEST_F(PageTest, APageThatFailsIsAskedForAgain) {
    // The position moves only with a success: 0 fails and is asked again, 0 and 10 succeed, 20
    // fails three times in different ways and then succeeds, so 30 is next. The failed refresh
    // asks for 0 but leaves that 30 as it was.
    EXPECT_EQ(page(true, R"({"state": 0})"), "0");
    EXPECT_EQ(page(false), "0");
    EXPECT_EQ(page(false), "10");
    EXPECT_EQ(page(false, R"({"state": 0})"), "20");
    EXPECT_EQ(page(false, "rubbish"), "20");
    EXPECT_EQ(page(false, R"({"state": -100000})"), "20");
    EXPECT_EQ(page(false), "20");
    EXPECT_EQ(page(true, R"({"state": 0})"), "0"); // the rows on screen stay, and so does their end
    EXPECT_EQ(page(false), "30");
    EXPECT_EQ(requests_.last()["psize"], "10");
}

TEST_F(PageTest, PagesAskedForAtOnceFollowEachOther) {
    int ended = 0;
    // A fresh command takes the first page as shown, so its next page starts at 10. Each call
    // moves on at once, without waiting for the one before it; otherwise all three would ask for
    // 10.
    for (int i = 0; i < 3; ++i) help_.getHelpListWithRefresh(false, {nullptr, [&] { ++ended; }});
    waitFor([&] { return ended == 3; });
    QStringList skips;
    for (const auto& request : requests_) skips << request["skip"];
    // Sorted, because the requests need not arrive in the order they were sent.
    skips.sort();
    EXPECT_EQ(skips.join(' '), "10 20 30");
}

TEST_F(PageTest, APageThatComesLateDoesNotTurnTheListBack) {
    server_.setTrouble("", {.delay = 100});
    bool isLateOver = false;
    help_.getHelpListWithRefresh(false, {nullptr, [&] { isLateOver = true; }});
    waitFor([&] { return !requests_.isEmpty(); });
    // The first request has arrived with its delay, so this affects only the later ones.
    server_.clearTroubles();
    page(false);
    waitFor([&] { return isLateOver; });
    // The late page asked for 10 and the quick one for 20. If the late success set the position to
    // its own end, this would ask for 20 again.
    EXPECT_EQ(page(false), "30");
}

TEST_F(PageTest, ARefreshReplacesThePagesThatAreStillOnTheirWay) {
    QStringList seen;
    int ended = 0;
    const auto ask = [&](bool refresh, const QString& name) {
        help_.getHelpListWithRefresh(refresh,
                                     {[&, name](auto*, bool) { seen << name; }, [&] { ++ended; }});
    };
    // The overtaken page gives no result, so its rows can't land below the refreshed ones, but it
    // still reports its end.
    ask(false, "page");
    ask(true, "refresh");
    waitFor([&] { return ended == 2; });
    EXPECT_EQ(seen.join(' '), "refresh");
    // After the refresh the list holds one page, and the overtaken one hasn't moved the position.
    EXPECT_EQ(page(false), "10");
}

} // namespace
