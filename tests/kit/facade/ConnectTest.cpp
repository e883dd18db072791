/*
 * Checks how `OVBroadcastInitHelper` turns a site's replies into either the launch text or a
 * failure code. `connect()` starts a fresh helper for room 7, lets the requests finish and returns
 * whatever was reported. The helper asks the access page first and the login page, once per role
 * it tries, only if access was granted. Tests therefore shape the replies of one page or the other
 * and compare the outcome.
 */
#include <gmock/gmock.h>

#include "kit/facade/connect/OVBroadcastInitHelper.h"
#include "local-service/http/Service.h"
#include "platform/core/Files.h"
#include "platform/net/Reachability.h"
#include "support/Hands.h"

namespace {

using testing::HasSubstr;

const QString access = "/training/site/accessInfo";
const QString login = "/training/site/loginInfoEnhanced";

class Connect : public testing::Test {
protected:
    Connect() { platform::Clock::hold(QDateTime::currentDateTime()); }

    /// The launch text, or the code of the failure.
    std::string connect() {
        // Both callbacks write into one list, so an attempt that reported twice, or not at all,
        // would not match the expected text.
        QStringList outcomes;
        const auto helper = std::make_shared<OVBroadcastInitHelper>(info);
        helper->didReceiveResult = [&](const QString& text) { outcomes << text; };
        helper->didFailwithError = [&](auto code) { outcomes << QString::number(int(code)); };
        helper->fetchBroadcastInitParamWithRoomNumber("7");
        hands::settle();
        return hands::joined(outcomes);
    }

    // Lets the login page answer by the role in the request: 3, 7 or 4. The table is captured by
    // value because the handler runs after this function has returned; a role that is not in it
    // gets 0.
    void answerRoles(int organizer, int attendee, int panelist) {
        const QMap<QString, int> results{{"3", organizer}, {"7", attendee}, {"4", panelist}};
        site.page(login, [results](const local::Request& request) {
            return local::Answer{
                .body = "{\"result\":" + QByteArray::number(results[request["role"]]) + "}"};
        });
    }

    local::Service site;
    OVConnectInfo info{.domain = site.address(), .serviceType = OVServiceType::Training};
};

TEST_F(Connect, WritesTheLaunchTextFromTheSitesReply) {
    // With this set the login page is asked for role 7 only, so the nickname's "&role=3" must
    // arrive escaped and not as a second role.
    info.onlyAttendee = true;
    info.nickName = "x&role=3";
    info.watchPassword = "a+b";
    site.answer(login,
                "{\"result\":\"1\",\"userId\":9007199254740993,\"webcastId\":\"c\r\n\t1\","
                R"("nickName":"Joe\nUserRole=1","servicetype":1,"ablServer":"alb",
        "isNeedVisitALB":true,"webUrl":"web","mainIDC":{"id":4,"code":"n","diagnoseUploadUrl":"up"},
        "array":[{"pingUrl":"p","code":"n","description":"北"},{"supported":1}]})");

    // Values that the reply lacks are written as "(null)" or left empty, and an entry of the array
    // without `supported` gets type 3.
    EXPECT_EQ(connect(),
              "ServiceType=1\nALBAddress=alb\nALBAddress2=\nIPBelong=0\nConfID=c1\n"
              "GlobalUserID=9007199254740993\nOwnerSiteID=(null)\nUserName=Joe UserRole=1\n"
              "UserRole=8\nUserPri=0\nwebApiUrl=web\nneedPing=1\nidcId=4\nIDCId_Top=n\n"
              "UserInfo=userInfo\neventUrl=web\nInvisibleUser=\nIsBranding=\nDiagnoseUploadUrl=\n"
              "ClassType=\n[IDC]\ncount=2\nurl1=p\nid1=n\ntype1=3\nname1=北\n"
              "url2=(null)\nid2=(null)\ntype2=1\nname2=(null)\n");
    EXPECT_EQ(site.requests(login).value(0).body.toStdString(),
              "login=(null)&password=(null)&watchword=a%2Bb&webcastId=class-7"
              "&nickName=x%26role%3D3&role=7&k=(null)");
    EXPECT_EQ(platform::UserDefaults::value("diagnoseUploadUrl"), "up");
    EXPECT_EQ(platform::UserDefaults::value("OVWebcastID"), "class-7");
}

TEST_F(Connect, TakesTheBestRoleOrTheMostTellingRefusal) {
    // Success is looked for as organizer, then attendee, then panelist: {5, 1, 1} gives the
    // attendee's 8 although the panelist was accepted too. Among refusals, three 4s give 5, a 10
    // beside 4s gives 15, and a 3 beside both gives 3.
    const std::tuple<int, int, int, std::string> cases[] = {{1, 1, 1, "UserRole=3\n"},
                                                            {5, 1, 1, "UserRole=8\n"},
                                                            {3, 4, 1, "UserRole=4\n"},
                                                            {2, 5, 3, "4"},
                                                            {3, 2, 4, "6"},
                                                            {3, 4, 10, "3"},
                                                            {4, 4, 4, "5"},
                                                            {4, 10, 4, "15"},
                                                            {4, 4, 9, "8"}};
    for (const auto& [organizer, attendee, panelist, expected] : cases) {
        answerRoles(organizer, attendee, panelist);
        // Longer texts are role lines inside a launch text. Codes have at most two digits and are
        // compared whole, because a digit alone could occur anywhere in such a text.
        if (expected.size() > 2) {
            EXPECT_THAT(connect(), HasSubstr(expected));
        } else {
            EXPECT_EQ(connect(), expected);
        }
    }
}

TEST_F(Connect, TrustsACustomUserIdOnlyAboveTheSitesOwn) {
    site.answer(login, R"({"result":1,"userId":"5"})");
    // With validation, one billion itself still yields the site's 5 and one more is taken as
    // given. Without validation even -2 is used.
    for (const auto& [custom, validated, used] : {std::tuple{1'000'000'000, true, "5"},
                                                  {1'000'000'001, true, "1000000001"},
                                                  {-2, false, "-2"}}) {
        info.customUserID = custom;
        info.needsValidateCustomUserID = validated;
        EXPECT_THAT(connect(), HasSubstr(std::string("GlobalUserID=") + used + "\n"));
    }
}

TEST_F(Connect, SaysWhyARoomCannotBeEntered) {
    info.liveFlag = true;
    // An object without a usable result gives 8, while a reply that is no JSON object gives 14. In
    // the last four rows the room exists but a login, a watchword or the live flag stands in the
    // way, and the combination picks the code.
    const std::pair<const char*, const char*> cases[] = {
        {R"({"result":0})", "2"},
        {R"({"result":7})", "8"},
        {"{}", "8"},
        {"<html>", "14"},
        {"[]", "14"},
        {R"({"result":1,"login":1,"liveEnable":1})", "12"},
        {R"({"result":1,"liveEnable":1,"watchword":1})", "13"},
        {R"({"result":1,"watchword":1})", "9"},
        {R"({"result":1})", "10"}};
    for (const auto& [reply, code] : cases) {
        site.answer(access, QByteArray(reply));
        EXPECT_EQ(connect(), code) << reply;
    }
    // A refusal by the access page ends the attempt before any login is sent.
    EXPECT_TRUE(site.requests(login).isEmpty());
}

TEST_F(Connect, TellsASiteThatIsAwayFromAMissingNetwork) {
    site.answer(login, QByteArray("\xff rubbish"));
    EXPECT_EQ(connect(), "8");
    site.trouble(login, {.cutAt = 5});
    EXPECT_EQ(connect(), "1");
    site.trouble(login, {.refuse = true});
    EXPECT_EQ(connect(), "1");
    // The login page still refuses as well, so the 14 shows that the access page is asked first.
    site.trouble(access, {.refuse = true});
    EXPECT_EQ(connect(), "14");
    platform::Reachability::shared().set(platform::Reach::None);
    EXPECT_EQ(connect(), "1");
    // Reachability is shared by the whole process, so it is put back for the tests that follow.
    platform::Reachability::shared().set(platform::Reach::Wifi);
}

} // namespace
