/*
 * Sends the account and miscellaneous commands to the loopback server of ApiTest and checks both
 * ends: the fields that arrive there, and what the answers leave in the user's record, the cookie
 * store and the files of the temporary home folder. Being signed in rests on two things kept
 * apart, the record's uid and the YFE_pfyp cookie, so the tests set, drop and reload them
 * separately. Requests finish in the background, so outcome() or waitFor() has to return before
 * the recorded requests or the stored state are read.
 */
#include <sys/stat.h>

#include "ApiTest.h"
#include "api/account/LXBindPhoneCommand.h"
#include "api/account/LXBindUserCommand.h"
#include "api/account/LXChangePwdCommand.h"
#include "api/account/LXChangeUserDataCommand.h"
#include "api/account/LXCheckUserCommand.h"
#include "api/account/LXFeedBackCommand.h"
#include "api/account/LXIsCodeCommand.h"
#include "api/account/LXLoginCommand.h"
#include "api/account/LXLogoutCommand.h"
#include "api/account/LXPostFeedBackCommand.h"
#include "api/account/LXRegisterCommand.h"
#include "api/account/LXSendCodeCommand.h"
#include "api/account/LXUploadAvatarCommand.h"
#include "api/account/LXUserDataCommand.h"
#include "api/client/DeviceIdentity.h"
#include "api/misc/LXPushHitsCommand.h"
#include "api/misc/LXStartupCommand.h"
#include "api/misc/LXSubmitTokenCommand.h"
#include "platform/core/Clock.h"
#include "platform/core/Notifications.h"

namespace {

using Sent = QMap<QString, QString>;

class AccountTest : public ApiTest {
protected:
    // Null unless a test sets it. Feedback then goes out without a token field, and the first test
    // relies on that by listing none.
    QString token() const override { return pushToken_; }
    UserDataCenter& user() { return UserDataCenter::defaultCenter(); }
    QString userFile() { return platform::documentsFolder() + "/USERINFO.plist"; }
    // A file that yields no property list reads as an empty map, so a check on a missing key fails
    // as a plain comparison.
    QVariantMap stored() { return platform::readPropertyList(userFile()).value_or(QVariantMap()); }

    static void setCookie(const QByteArray& value) {
        QNetworkCookie cookie("YFE_pfyp", value);
        // The server's address without its port, because cookies are matched by host alone.
        cookie.setDomain("127.0.0.1");
        platform::CookieStore::shared().set(cookie);
    }

    QString pushToken_;
};

TEST_F(AccountTest, EachRequestSendsItsFields) {
    // The fixture's system version is 9.3.1, but these fields carry it shortened to 9.3. The
    // feedback request further down sends it in full.
    const Sent device{{"apptype", "21"},   {"appchg", "AppStore"}, {"appver", "2.1"},
                      {"uuid", getUUID()}, {"sysver", "9.3"},      {"sysdev", "Phone 7"}};
    // Takes the fields by value, so the row's own fields and the device's are merged in a copy. If
    // both had the same key, the device's value would win.
    const auto with = [&](Sent fields) {
        fields.insert(device);
        return fields;
    };
    user().uid = "42";
    // A row lists the complete set of fields, so one too many fails as well as one missing. The
    // password holds characters that have a meaning in form encoding and one outside ASCII; it
    // arrives unchanged only if it is escaped on the way. expectSent() takes out `_t` before
    // comparing and demands it of the GET rows alone.
    expectSent({
        {"POST /user/login",
         sends(&LXLoginCommand::requestWithDictionary,
               LXLoginCommand_input{.email = "joe", .passwd = "a+b &=%中"}),
         with({{"email", "joe"}, {"passwd", "a+b &=%中"}, {"isbind", "0"}})},
        {"POST /user/register",
         sends(&LXRegisterCommand::requestWithDictionary,
               LXRegisterCommand_input{
                   .linked = {.openexptime = "1514764800"}, .phone = "13800000000", .isbind = 1}),
         with({{"phone", "13800000000"}, {"isbind", "1"}, {"openexptime", "1514764800"}})},
        {"POST /user/login/open",
         sends(&LXBindUserCommand::requestWithDictionary,
               LinkedAccountFields{.openid = "7", .opentype = "qq"}),
         {{"openid", "7"}, {"opentype", "qq"}}},
        {"GET /user/info/my", sends(&LXUserDataCommand::getMyInfo), {}},
        {"GET /user/logout", sends(&LXLogoutCommand::requestWithComplete), {}},
        {"POST /user/check/sendcode",
         sends(&LXSendCodeCommand::requestWithPhone, "138", "1"),
         {{"phone", "138"}, {"type", "1"}}},
        {"POST /user/check/user",
         sends(&LXCheckUserCommand::requestWithEmail, "138"),
         {{"email", "138"}}},
        {"POST /user/check/iscode",
         sends(&LXIsCodeCommand::requestWithPhone, "138", "0042", "1"),
         {{"phone", "138"}, {"code", "0042"}, {"type", "1"}}},
        {"POST /user/account/phone",
         sends(&LXBindPhoneCommand::startPostBindPhoneWith, "138", "0042", 0),
         {{"phone", "138"}, {"code", "0042"}, {"type", "0"}}},
        {"POST /user/account/passwd",
         sends(&LXChangePwdCommand::requestWithPasswd, "new", "t"),
         {{"passwd", "new"}, {"yaozi", "t"}}},
        {"POST /user/info/add",
         sends(&LXChangeUserDataCommand::requestWithUserInfo,
               LXChangeUserDataCommand_input{.year = "2018"}),
         {{"year", "2018"}}},
        {"GET /misc/startup/get",
         [](auto done) { LXStartupCommand::defaultCommand().requestWithComplete(std::move(done)); },
         {{"year", "0"}}},
        {"GET /misc/feedback/list",
         sends(&LXFeedBackCommand::getFeedBackListWithRefresh, true),
         {{"skip", "0"}, {"psize", "10"}}},
        {"POST /misc/feedback/add",
         [](auto done) {
             // The empty contact is expected as an empty field, not left out.
             LXPostFeedBackCommand().PostFeedBackCommandWith({.content = "好", .contact = ""},
                                                             done);
         },
         {{"content", "好"},
          {"contact", ""},
          {"sysdev", "ios"},
          {"sysver", "9.3.1"},
          {"appver", "2.1"},
          {"apptype", "21"},
          {"syswlan", ""}}},
        {"POST /misc/push/add",
         sends(&LXSubmitTokenCommand::submitTokeInfo, LXSubmitTokenCommand_input{.uid = "42"}),
         with({{"uid", "42"}})},
    });
    setCookie("x"); // the visits of guests are counted without a name
    // The cookie completes the sign-in begun with uid 42 above, so the push row carries that uid.
    // The stop row expects none, although the same user is signed in.
    expectSent({
        {"GET /x.gif",
         sends(&LXPushHitsCommand::startPushHitsWith, "17", "5"),
         {{"ct", "push"}, {"sid", "1"}, {"id", "17"}, {"type", "5"}, {"uid", "42"}, {"tid", "21"}}},
        {"GET /x.gif",
         sends(&LXPushHitsCommand::startStartStopWithDic,
               LXPushHitsCommand_input{.ct = "stop", .taskid = "3", .time = "12"}),
         {{"ct", "stop"}, {"id", "3"}, {"time", "12"}, {"tid", "21"}}},
    });
}

TEST_F(AccountTest, FeedbackNamesTheNetworkAndThePushToken) {
    pushToken_ = "00ff";
    // The fixture's constructor assigns the whole device anew, so this doesn't carry over into the
    // next test.
    platform::Device::current().dataNetwork = platform::DataNetwork::None;
    outcome(
        [](auto done) { LXPostFeedBackCommand().PostFeedBackCommandWith({}, std::move(done)); });
    EXPECT_EQ(requests_.last()["token"], "00ff");
    EXPECT_EQ(requests_.last()["syswlan"], "无网络");
}

TEST_F(AccountTest, TheStartUpSwitchesAreOffUntilTheServiceSaysOtherwise) {
    // One shared object, which still has the address of an earlier test's server. It needs the
    // current one before the first request.
    auto& startup = LXStartupCommand::defaultCommand();
    startup.baseUrl = "http://" + host_; // it outlives other tests
    // Only 1, as a number or as text, switches it on. QMap goes through its keys in byte order, so
    // both forms of 1 come before the 2: the false expected there also shows that a new answer
    // replaces the switch instead of leaving it on.
    const QMap<QByteArray, bool> cases{{R"({"iospay": 1})", true},   {R"({"iospay": "1"})", true},
                                       {R"({"iospay": 2})", false},  {R"({"iospay": "0"})", false},
                                       {R"({"iospay": {}})", false}, {"{}", false}};
    // Has to hold before the first answer, and also after the bare {"state": 1} that another test
    // may have fetched through the same object.
    EXPECT_FALSE(startup.output->iospay);
    for (auto res = cases.begin(); res != cases.end(); ++res) {
        answers_["/misc/startup/get"] = {.body = R"({"state": 1, "res": )" + res.key() + "}"};
        outcome([&](auto done) { startup.requestWithComplete(std::move(done)); });
        EXPECT_EQ(startup.output->iospay, *res) << res.key().toStdString();
        EXPECT_FALSE(startup.output->myAdvObj);
    }
    // The ad object exists only when the answer has one. Its numbers are read as text: id 5
    // becomes "5".
    answers_["/misc/startup/get"] = {
        .body = R"({"state": 1, "res": {"ad": {"id": 5, "times": 4, "url": "u"}}})"};
    outcome([&](auto done) { startup.requestWithComplete(std::move(done)); });
    EXPECT_EQ(startup.output->myAdvObj->adsid, "5");
    EXPECT_EQ(startup.output->myAdvObj->times, "4");
}

TEST_F(AccountTest, ASignInIsStoredBeforeAnybodySeesItAndOutlivesARestart) {
    // Max-Age makes this a persistent cookie by the rules of HTTP, as suits a sign-in that must
    // survive a restart. The uid comes as a number and isdone as text, the reverse of how the
    // record holds them.
    answers_["/user/login"] = {
        .body = R"({"state": 1, "res": {"uid": 7, "uname": "小明", "isdone": "1", "year": 2018}})",
        .headers = {{"Set-Cookie", "YFE_pfyp=secret; Max-Age=86400"}}};
    int notices = 0;
    platform::Living owner;
    platform::observe(&owner, "UserDataCenterUpdateSuccessNotify", [&] { ++notices; });
    bool wasSignedIn = false;
    // The conditions are judged inside the callback, at the moment the caller is told. If the
    // record, the notice or the push token came later, the flag would stay false and the wait
    // below would not be met.
    LXLoginCommand().requestWithDictionary({}, [&](auto*, bool) {
        wasSignedIn = user().isLogined() && notices == 1 && tokenSubmits_ == 1;
    });
    waitFor([&] { return wasSignedIn; });

    // Plays a restart: the record in memory is emptied and the cookies are read from disk again.
    // The cookie alone isn't enough, so nobody is signed in until the uid has been read from its
    // file too.
    user() = {};
    platform::CookieStore::shared().load();
    EXPECT_FALSE(user().isLogined());
    user().readUserDataFromFile();
    EXPECT_TRUE(user().isLogined());
    EXPECT_EQ(user().uid, "7");
    EXPECT_EQ(user().isdone, 1);
    // Neither field was in the answer, yet they come back differently: phone as a string that
    // isn't null, subids as null.
    EXPECT_FALSE(user().phone.isNull());
    EXPECT_TRUE(user().subids.isNull());
    for (const auto& path : {userFile(), platform::documentsFolder() + "/Cookies"}) {
        struct stat status {};
        ASSERT_EQ(stat(qPrintable(path), &status), 0);
        // The mask drops the file type from st_mode. What remains lets the owner read and write,
        // and nobody else.
        EXPECT_EQ(status.st_mode & 0777, 0600u) << path.toStdString();
    }

    // Signing out ends it also when the service leaves the cookie where it is.
    outcome([](auto done) { LXLogoutCommand().requestWithComplete(std::move(done)); });
    EXPECT_FALSE(user().isLogined());
    // The record isn't wiped with the session; the name is still there afterwards.
    EXPECT_EQ(user().uname, "小明");
}

TEST_F(AccountTest, TheRecordTakesOverWhatIsToldAboutTheSameUser) {
    user().updateUserDataToFileWith(
        {{"uid", "7"}, {"phone", "138"}, {"schid", 5}, {"subids", "1"}});
    // The same uid makes this an addition: phone stays, year joins it, and a key that the record
    // doesn't know is not written.
    user().updateUserDataToFileWith({{"uid", "7"}, {"year", "2018"}, {"unknown", "x"}});
    EXPECT_EQ(user().phone, "138");
    EXPECT_EQ(stored()["year"], "2018");
    EXPECT_EQ(stored()["schid"], "5");
    EXPECT_FALSE(stored().contains("unknown"));

    // Without a uid the update counts for the present user. A null value removes schid from the
    // file, while a map, which is no text, leaves year at 2018.
    user().updateUserDataToFileWith({{"schid", QVariant()}, {"year", QVariantMap()}});
    EXPECT_FALSE(stored().contains("schid"));
    EXPECT_EQ(stored()["year"], "2018");

    // Another uid starts a new record, so nothing of user 7 may show for user 8.
    user().updateUserDataToFileWith({{"uid", "8"}, {"uname", "b"}});
    EXPECT_EQ(user().phone, "");
    EXPECT_TRUE(user().subids.isNull());
}

TEST_F(AccountTest, SignedInMeansAUserAndACookie) {
    user().uid = "7";
    EXPECT_FALSE(user().isLogined());
    // A cookie without a value is no session, just as a uid of mere white space, below, is no
    // user.
    setCookie("");
    EXPECT_FALSE(user().isLogined());
    setCookie("x");
    EXPECT_TRUE(user().isLogined());
    user().uid = " \n";
    EXPECT_FALSE(user().isLogined());
}

TEST_F(AccountTest, DamagedFilesLeaveNobodySignedIn) {
    // Nothing at all, something that is no property list, and a list cut off right after a
    // readable uid, which must not be taken over.
    for (const QByteArray content : {"", "rubbish", "<plist><dict><key>uid</key><string>7"}) {
        platform::replaceFile(userFile(), content);
        platform::replaceFile(platform::documentsFolder() + "/Cookies", content);
        // Emptied first, so that a uid left in memory can't pass for one read from the file.
        user() = {};
        user().readUserDataFromFile();
        platform::CookieStore::shared().load();
        EXPECT_FALSE(user().isLogined());
    }
}

TEST_F(AccountTest, APictureThatCannotBeKeptIsNotSent) {
    const auto send = [](const QByteArray& jpeg) {
        // Captures the picture by value, because the inner function runs after the reference
        // passed to the outer one may have ended.
        return [=](auto done) {
            LXUploadAvatarCommand().startPostUploadAvatarWith(jpeg, std::move(done));
        };
    };
    EXPECT_EQ(outcome(send("first")).join(' '), "ok");
    EXPECT_EQ(requests_.last().files["fileData"], "first");
    EXPECT_TRUE(requests_.last().body.contains("filename=\"1.jpg\""));
    requests_.clear();

    // An empty picture ends as "nothing". The list of requests was cleared above, so the check at
    // the end covers this case and the next.
    EXPECT_EQ(outcome(send({})).join(' '), "nothing");
    const auto file = platform::documentsFolder() + "/FilesTemp/1.jpg";
    QFile::remove(file);
    QDir().mkpath(file); // no file can take the place of a folder
    EXPECT_EQ(outcome(send("second")).join(' '), "nothing");
    EXPECT_TRUE(requests_.isEmpty());
}

} // namespace
