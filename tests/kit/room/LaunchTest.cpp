/*
 * Leads one attendee from a launch text, or from a code that stands for one, to a connection, and
 * checks the settings, news and requests this leaves behind. The text is parsed at once, while a
 * code first asks the site and then the upgrade server, so that its outcome has to be waited for.
 * Configuration XML goes into the same routine's Config, whose results show both in its own fields
 * and in the attendee's settings. Role privileges are tested apart, with only a strategy and its
 * sink.
 */
#include "kit/base/core/TextUtil.h"
#include "kit/room/config/Config.h"
#include "kit/room/config/SectionedText.h"
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/users/PrvgStrategy.h"
#include "support/kit/Attendee.h"
#include "support/kit/HttpPeer.h"
#include "support/kit/KitTest.h"

namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::IsSupersetOf;
using testing::Pair;

// Writes two lowercase hex digits for each byte, the high half first, so a line feed becomes 0a.
// The bytes are read as unsigned because a negative char would index before the digits.
std::string launchCode(const std::string& text) {
    std::string code;
    for (const unsigned char byte : text)
        code += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    return code;
}

class Launch : public KitTest {
protected:
    // The downcast holds only while the attendee's routine really is a RoutineCore, as it isn't
    // checked at run time.
    Config& config() { return static_cast<RoutineCore&>(*user.routine).GetConfig(); }

    Attendee user;
};

// Of two keys that differ only in case the first wins, so the class type is 5 and not 7. UserRole
// stands below [idc] and therefore leaves the user's role at 0. The user id doesn't fit into 32
// bits.
TEST_F(Launch, ATextIsReadWhateverItsCaseBlanksAndCounts) {
    user.settings["app.platform"] = "phone";
    user->ConnectWithKeyValue(
        "classtype=5\r\nClassType=7\n  ConfID\t=  7&7 \nConfPassword = open\n"
        "UserName=a\xED\xA0\xBD\xED\xB8\x80 한\nGlobalUserID=5000000000\n"
        "eventUrl=http://x/site/client/y\n[idc]\nUserRole=1\n"
        "count=2000000000\nid1=north\nname1=北");

    EXPECT_THAT(user.news(), ElementsAre("connect 1"));
    EXPECT_THAT(
        user.settings,
        IsSupersetOf({Pair("training.class.type", "5"), Pair("training.class.id", "7&7"),
                      Pair("training.user.my.name", "a* 한"), Pair("training.user.my.role", "0"),
                      Pair("training.user.my.id", "5000000000"),
                      Pair("url.for.preview.of.webplayer", "http://x/site/entry/join-7&7")}));
    // The text claims two billion centres but names one. The list stops at 1024 entries, so a
    // count from outside can't decide how much is allocated.
    std::vector<IdcName> centres;
    user->GetIDCList(centres);
    EXPECT_EQ(centres.size(), 1024u);
    EXPECT_EQ(centres[0], (IdcName{"north", "北"}));
    EXPECT_EQ(config().launch.me.clientType, 8u);
    // The address already has a question mark, so the first field is joined with an ampersand.
    // Values are percent-encoded byte by byte: the one Korean letter gives three groups.
    EXPECT_EQ(config().AppendUserQuery("http://x?a"),
              "http://x?a&userid=5000000000&username=a%2A%20%ED%95%9C&eventid=7%267");
    // Everything up to the equals sign stays, blanks included, and what follows is dropped. The
    // last line gains a line feed that it didn't have.
    EXPECT_EQ(SectionedText::WithoutPasswords("a=b\n confpassword = open\nHostPassword=x"),
              "a=b\n confpassword =\nHostPassword=\n");
}

TEST_F(Launch, ACodeLeadsToTheTextWhenThisVersionIsServed) {
    const std::string param = "<param>" + Base64Encode("ConfID=9\n") + "</param>";
    const struct {
        std::string answer, version, range, outcome;
    } cases[] = {
        {"<result>ok</result>" + param, "2.5", "2.0.0.0,3.0.0.0", "connect 1"},
        {"<result>ok</result>" + param, "10.1.0.0", "9.9.9.9,10.0.0.0", "upgrade new"},
        {"<result>ok</result>" + param, "1.0.0.0", "", "connect 1"},
        {"<result>ok</result>" + param, "1.0.0.0", "1.0.0.0", "connect 0"},
        {"<result>ok</result>" + param, "", "1.0.0.0,2.0.0.0", "connect 0"},
        {"<result>ok</result>", "1.0.0.0", "", "connect 0"}, // not the class of the launch before
        {"<result>no</result><reason>over</reason>" + param, "1.0.0.0", "", "connect 0"},
        {"<result>", "1.0.0.0", "", "connect 0"}};
    for (const auto& [answer, version, range, outcome] : cases) {
        SCOPED_TRACE(answer + version);
        // This peer has to exist before the site, whose answer carries its address.
        HttpPeer upgrades({{reply("[iOS]\nVersionRange=" + range + "\nFile1=new\n")}});
        HttpPeer site({{reply("<getEventParamResponse>" + answer + "<iniUrl>" + upgrades.url() +
                              "</iniUrl></getEventParamResponse>")}});
        // Replaces the whole map, so a class id from the case before can't pass for one of this
        // case.
        user.settings = {{"app.version", version}};
        // The last line has no line feed yet. Without it the code counts as cut off and is refused
        // at once; with it the same fields are taken.
        const std::string fields = "siteID=3\nevtID=<1\nuserID=2\napi=" + site.url() +
                                   "\nupdateRoot=\nproductName=\nproductLang=";
        EXPECT_FALSE(user->ConnectWithLaunchCode(launchCode(fields)));
        EXPECT_TRUE(user->ConnectWithLaunchCode(launchCode(fields + '\n')));

        ASSERT_TRUE(beatUntil([&] { return !user.events.empty(); }));
        EXPECT_THAT(user.news(), ElementsAre(outcome));
        EXPECT_EQ(user.settings["training.class.id"], outcome == "connect 1" ? "9" : "");
        // The request ends with its body, so comparing the end leaves the headers out. The event
        // id "<1" must arrive escaped.
        EXPECT_THAT(
            site.requests().at(0),
            EndsWith(R"(<?xml version="1.0" encoding="UTF-8"?><getEventParam><eventId>&lt;1)"
                     "</eventId><userId>2</userId><siteId>3</siteId></getEventParam>"));
    }
}

TEST_F(Launch, SettingsOfTheClassAreKeptAndOnlySomeChangeLater) {
    HttpPeer site({{reply("PNG")}});
    // The spelling of a switch matters: "TRUE" turns video on, "True" leaves qa off. An empty
    // telmeeting element counts as on here, and the lod source is kept although lod itself stays
    // off.
    config().OnConfigUpdate(R"(<conf><video enable="TRUE" maxsize="40" maxfps="12"><logo>)" +
                                site.url() +
                                R"(</logo></video><qa enable="True"/><record automode="2"/>
        <lod enable="true"><record codecType="1"><url>u</url></record></lod><relay enable="false"/>
        <phrase><record>a</record><record>b</record></phrase><telmeeting/></conf>)",
                            false);
    config().OnConfigUpdate(R"(<conf><video maxsize="70"/><as doublestream="true"/></conf>)", true);
    // XML that breaks off must leave what was read before untouched, which all the checks below
    // rely on.
    config().OnConfigUpdate("<conf><video", false);

    const ConferenceSettings& settings = config().settings;
    EXPECT_TRUE(settings.video.enable && settings.telMeeting.enable);
    EXPECT_FALSE(settings.qa.enable || settings.lod.enable);
    EXPECT_EQ(settings.lod.sources.at(0).url, "u");
    // The logo is fetched over HTTP from the address in the configuration, so it comes later than
    // the other settings.
    EXPECT_TRUE(beatUntil([&] { return user.settings["video.logo.data.png"] == "PNG"; }));
    EXPECT_THAT(user.settings,
                IsSupersetOf({Pair("max.video.width", "640"), Pair("record.mode", "2"),
                              Pair("phrase.item.1", "b"), Pair("as.enable.doublestream", "1")}));

    // The override beats the next configuration: the width becomes 100 whatever maxsize says, and
    // the record mode 1 although the element names none. The same empty telmeeting element now
    // leaves it off. The struct outlives both calls that may read it through the pointer.
    const ConfigOverride mine{.recordAutoMode1 = true, .videoMaxWidth = 100};
    user->SetConfigExtra(&mine);
    config().OnConfigUpdate(R"(<conf><video maxsize="40"/><record/><telmeeting/></conf>)", false);
    EXPECT_FALSE(settings.telMeeting.enable);
    EXPECT_THAT(user.settings,
                IsSupersetOf({Pair("max.video.width", "100"), Pair("record.mode", "1")}));
}

TEST(Privileges, FollowFromTheRolesThatShareABit) {
    struct Mine : PrvgStrategySink {
        void OnMyPrivilegeChanged(uint64_t changed) override { bits = changed; }
        // Starts at a value that no step expects, so a missing callback can't look like a report
        // of no privileges.
        uint64_t bits = 99;
    } mine;
    PrvgStrategy strategy(mine);
    EXPECT_TRUE(strategy.Load(R"(<globalpriviledge>
        <priviledge id="a" bit="70"><role type="1" granted="true"/><role type="8" granted="TRUE"/></priviledge>
        <priviledge id="b" bit="1"><role type="3" granted="true"/><role type="8" granted="true"/></priviledge>
        </globalpriviledge>)"));
    // Bit 1 gives 1 << 1 = 2. Bit 70 counts modulo 64 and so gives 1 << 6 = 64, which role 1 adds
    // below to make 66.
    EXPECT_EQ(mine.bits, 2u);
    EXPECT_EQ(strategy.GetRoleBits(2), 0u); // 3 went into the entry of 1
    strategy.UpdateMyRole(1);
    EXPECT_EQ(mine.bits, 66u);
    // A text that can't be loaded also takes away what was granted before, and the sink is told
    // so.
    EXPECT_FALSE(strategy.Load(""));
    EXPECT_EQ(mine.bits, 0u);
}

} // namespace
