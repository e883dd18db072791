#pragma once

#include "local-service/live/LiveServer.h"
#include "support/kit/Attendee.h"
#include "support/kit/KitClock.h"
#include "support/kit/KitTest.h"
#include "support/kit/Participant.h"

namespace local::live {

inline void PrintTo(Manner manner, std::ostream* out) {
    *out << std::array{"Ours", "IdsAgain", "Unannounced", "Askers"}[static_cast<int>(manner)];
}

} // namespace local::live

using Manner = local::LiveServer::Manner;

// Every suite is run with them: INSTANTIATE_TEST_SUITE_P(On, Suite, servers, serverName);
inline const auto servers =
    testing::Values(Manner::Ours, Manner::IdsAgain, Manner::Unannounced, Manner::Askers);
inline const testing::PrintToStringParamName serverName;

/// A class with all modules on the local servers, under a held clock, and three who may enter it.
template <std::derived_from<Attendee> Who = Attendee>
class RoomTest : public KitTest, public testing::WithParamInterface<Manner> {
protected:
    static constexpr UserId teacherId{1};
    static constexpr UserId studentId{2};

    RoomTest() {
        KitClock::hold();
        server.imitate(GetParam());
        setSettings("");
    }

    /// The elements go before the usual ones, and so take their place.
    void setSettings(const std::string& elements) {
        server.setSettings("<conf>" + elements + R"(<audio enable="true"/><doc enable="true"/>
            <video enable="true" maxsize="20" maxfps="10"/><chat enable="true"/><qa enable="true"/>
            <vote enable="true"/><as enable="true"/><ft enable="true"/><broadcast enable="true"/>
            <lod enable="true"/><hongbao enable="true"><api>)" +
                           server.hongbaoUrl() + "</api></hongbao></conf>");
    }

    std::string launchText(const std::string& name, int id, uint32_t role) const {
        return "ALBAddress=" + server.albUrl() + "\nConfID=" + Participant::confId +
               "\nUploadCtrlServerUrl=" + server.uploadUrl() + "\nUserName=" + name +
               "\nGlobalUserID=" + std::to_string(id) + "\nUserRole=" + std::to_string(role);
    }

    void enter(Who& who, const std::string& name, int id, uint32_t role = ROLE_ATTENDEE) {
        who->ConnectWithKeyValue(launchText(name, id, role));
        EXPECT_TRUE(who->RoomJoin());
        awaitEntry(who, who.entries + 1);
    }
    void enterLatecomer() { enter(latecomer, "ann", 3); }
    /// What they have heard by then is forgotten.
    void enterBoth() {
        enter(teacher, "teacher", 1, ROLE_STAFF);
        enter(student, "joe", 2);
        forget();
    }
    /// A bare client, which sends and keeps bytes.
    void enter(Participant& who, bool invisible = false) {
        EXPECT_EQ(who.join(invisible), RESULT_OK);
        EXPECT_TRUE(KitClock::passUntil([&] { return who.isIn(); }));
        forget();
    }

    static void awaitEntry(Who& who, int entries) {
        EXPECT_TRUE(KitClock::passUntil([&] { return who.entries >= entries; }));
        deliver();
    }
    static void deliver() { KitClock::pass(200ms); }
    static std::vector<std::string> news(Who& who) {
        deliver();
        return who.news();
    }
    void forget() {
        deliver();
        for (Who* who : {&teacher, &student, &latecomer}) who->news();
    }

    local::LiveServer server;
    Who teacher;
    Who student;
    Who latecomer;
};
