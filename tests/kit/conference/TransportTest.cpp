/*
 * Follows packages from the meeting client down to its connections: which transport their flags
 * choose, what a blocked connection keeps or gives up, and how the loopback address is answered
 * without a server. The last test brings a conference up as far as a room to check the limits on
 * its sequences. What gets through is read from ScriptedServers, from a Pipe whose room the test
 * controls, or from NetUser, which keeps just the latest package.
 */
#include "MeetingFixture.h"
#include "kit/conference/net/CArmNet.h"
#include "kit/conference/net/CArmTransport.h"
#include "kit/conference/room/CArmRoom.h"

namespace {

/// A connection over TCP that takes packages only while it has room.
struct Pipe : CReferenceControlT<ITransport> {
    int Open(ITransportSink* opener) override { return sink = opener, RESULT_OK; }
    ITransportSink* GetSink() const override { return sink; }
    // A refused package is not stored here, so the sender has to keep it and try again on OnSend.
    int SendData(CDataPackage& package) override {
        if (room) sent.push_back(package.FlattenPackage());
        return room ? RESULT_OK : RESULT_NO_ROOM;
    }
    int SetOption(uint32_t, void*) override { return RESULT_OK; }
    int GetOption(uint32_t, void*) override { return RESULT_NOT_SUPPORTED; }
    int Disconnect(int) override { return RESULT_OK; }

    ITransportSink* sink = nullptr;
    bool room = false;
    Events sent;
};

struct NetUser : IArmNetSink {
    void OnTransportReady(int, bool) override {}
    void OnTransportOver(int, bool) override {}
    void OnReceive(CDataPackage& package, bool) override { last = package.FlattenPackage(); }
    void OnSend(bool) override {}

    std::string last;
};

} // namespace

class Routes : public MeetingFixture {};

TEST_F(Routes, DependOnWhetherTheDataTransportIsUdp) {
    for (const bool udp : {false, true}) {
        ScriptedServer<CVmPduBase> dataServer;
        CNetAddress commands, data;
        ASSERT_EQ(commands.Set(server.url()) | data.Set(dataServer.url()), RESULT_OK);
        NetUser client;
        const auto net = makeCounted<CArmNet>("c1", &client, false);
        const auto send = [&](int flags) {
            auto package = CDataPackage::Copy(
                encoded<CVmPduBase>(CVmSvrSessAppData{.flags = SendFlags(flags)}));
            return net->SendData(package, SendFlags(flags));
        };
        const auto flagsAt = [](ScriptedServer<CVmPduBase>& receiver) {
            std::vector<int> flags;
            for (const auto* message : receiver.take<CVmSvrSessAppData>())
                flags.push_back(static_cast<int>(message->flags));
            return flags;
        };

        net->CreateCmdTransport(commands, {});
        // No data transport exists yet. A package with flags 4 fails, but one with 0x104 is held
        // back and is the first to reach the data server once that is connected.
        EXPECT_EQ(send(4), RESULT_FAILURE);
        EXPECT_EQ(send(0x104), RESULT_OK);
        // A second address makes the transport count as UDP. Here it is the TCP address of the
        // same server, so both runs can be read alike.
        net->CreateDataTransport(data, udp ? dataServer.url() : "");
        KitClock::pass(100ms);
        EXPECT_EQ(net->IsUDP(false), udp);
        for (const int flags : {1, 2, 4, 6, 11}) EXPECT_EQ(send(flags), RESULT_OK);
        KitClock::pass(100ms);
        using Flags = std::vector<int>;
        // Flags 1 and 6 go to the command server and 2 and 11 to the data server in both runs;
        // only 4 moves, to the data server with UDP and to the command server without.
        EXPECT_EQ(flagsAt(server), udp ? Flags({1, 6}) : Flags({1, 4, 6}));
        EXPECT_EQ(flagsAt(dataServer), udp ? Flags({0x104, 2, 4, 11}) : Flags({0x104, 2, 11}));
    }
}

TEST(BlockedTransport, KeepsCommandsThinsVoiceAndRefusesTheRest) {
    const auto net = makeCounted<CArmNet>("c1", nullptr, false);
    const auto pipe = makeCounted<Pipe>();
    const auto transport = makeCounted<CArmTransport>(*net, true, false);
    transport->OnConnectIndication(RESULT_OK, pipe.get(), nullptr);
    const auto send = [&](const std::string& bytes, int flags) {
        CDataPackage package = CDataPackage::Copy(bytes);
        return transport->SendData(package, SendFlags(flags));
    };

    // Voice is accepted for the first 30 packages. After that the code is RESULT_NOT_SUPPORTED,
    // yet the package may still be queued: 2999 gets this code and is the last one sent below.
    for (int i = 0; i < 3000; ++i)
        ASSERT_EQ(send(std::to_string(i), 2), i < 30 ? RESULT_OK : RESULT_NOT_SUPPORTED);
    EXPECT_EQ(send("file", 6), RESULT_NOT_INITIALIZED);
    EXPECT_EQ(send("command", 1), RESULT_OK);
    EXPECT_EQ(send("chat", 0x4006), RESULT_OK);

    pipe->room = true;
    pipe->sink->OnSend(pipe.get());
    // Of the 3000 voice packages 151 are left. The command and the chat were queued after them and
    // still go out first.
    ASSERT_EQ(pipe->sent.size(), 2 + 151);
    EXPECT_EQ(Events(pipe->sent.begin(), pipe->sent.begin() + 2), (Events{"command", "chat"}));
    EXPECT_EQ(pipe->sent.back(), "2999");
    EXPECT_EQ(send("file", 6), RESULT_OK);
}

class LoopBack : public MeetingFixture {};

TEST_F(LoopBack, IsAConferenceWithoutANetwork) {
    meeting = CreateMeeting(true, false);
    meeting->Init({.albAddress = "127.0.0.1"}, {}, {}, &user);
    join();
    KitClock::pass(1s);
    meeting->UpdateResource({{UpdateAction::Add, {RESOURCE_CHANNEL, "mine"}}});
    meeting->SendData(2, SendFlags::Command, "echo", true);
    KitClock::pass(500ms);
    meeting->Leave(false);
    KitClock::pass(500ms);
    const std::string me = std::to_string(toNumber(UNLISTED_USER)); // there is no roster
    EXPECT_EQ(user.heard(),
              (Events{"joined 0", "resource mine 0", "to all " + me + " 2 echo", "left 0"}));
}

TEST_F(LoopBack, HandsOutFileHandlesForDocuments) {
    NetUser client;
    const auto net = makeCounted<CArmNet>("c1", &client, false);
    net->CreateCmdTransport({"127.0.0.1", 1}, {});
    // The first package creates a session of type 3, the second asks for a file handle, with zeros
    // where the handle belongs.
    for (const std::string& bytes :
         {encoded<CVmPduBase>(CVmSvrRoomCreateSessRqst{.sessionType = 3}),
          bytesOf("F7 03 01 01 40 00 03 00 00 00 01 00 01 05 02 00 00 00 00")}) {
        CDataPackage package = CDataPackage::Copy(bytes);
        net->SendData(package, SendFlags::Command);
    }
    KitClock::pass(500ms);
    // The answer comes with source and channel swapped and a handle that begins with 01 where the
    // request had zeros.
    EXPECT_THAT(client.last,
                testing::StartsWith(bytesOf("F7 03 03 00 00 00 01 01 40 00 01 00 01 05 02 01")));
}

class MeetingSequences : public MeetingFixture, public IGCCSink {
protected:
    void OnPingConfirm(int) override {}
    void OnJoinConfirm(const JoinConfirm&) override {}
    void OnLeaveConfirm(int) override {}
    void OnLeaveIndication(int, uint32_t) override {}
    void OnNetworkReport(bool, bool) override {}

    void say(const auto& message) {
        const std::string bytes = encoded<CVmRoomModulePduBase>(message);
        server.send(CVmRoomAppDataBase{{}, me, CDataPackage::Copy(bytes)});
    }
    std::vector<int> typesSent() {
        std::vector<int> types;
        for (const auto* carrier : server.take<CVmRoomAppDataBase>())
            types.push_back(
                decoded<CVmRoomModulePduBase>(carrier->data.FlattenPackage()).GetType());
        return types;
    }
};

TEST_F(MeetingSequences, CheckTheirLimitsBeforeTheyAsk) {
    const auto conf = makeCounted<CArmConf>();
    const uint8_t direct = 1;
    conf->Init(this, {.albAddress = server.url()}, {});
    conf->SetOpt(CONF_OPT_DIRECT_SERVER, &direct);
    conf->Join({}, {}, nullptr);
    acceptJoin();
    server.send(CVmSvrRegisterRoomRspn{.userId = myNode, .roomId = roomId});
    // One sequence, index 0, with a limit of two in all and one per user.
    say(CVmRoomModuleCreateSequencenotify{{{.maxSequenceNum = 2, .maxSequencePerUser = 1}}});
    CSmartPointerT<IVMRoom> room;
    CSmartPointerT<ISequenceMgr> queues;
    ASSERT_EQ(conf->GetRoom(roomId, room), RESULT_OK);
    ASSERT_EQ(room->Attach2SequenceMgr(queues, nullptr), RESULT_OK);

    const SequenceItem mine{.userId = myNode}, others{.userId = otherNode}, free{.itemType = 1};
    say(CVmRoomModuleSequencePublish{.items = {mine, free}});
    // No sequence has this index, so the message must leave the one at index 0 as it is.
    say(CVmRoomModuleSequencePublish{.index = 0xFFFFFFFF});
    // My node already has an item, which is its limit, so a plain request fails and sends nothing.
    // The same with true passes, as does one for the other node, which has no item yet.
    EXPECT_EQ(queues->Request(0, {}, false), RESULT_FAILURE);
    EXPECT_EQ(queues->Request(0, {}, true), RESULT_OK);
    EXPECT_EQ(queues->RequestForOther(0, others, false), RESULT_OK);
    EXPECT_EQ(queues->CancelAll(1), RESULT_INVALID_ARGUMENT);
    say(CVmRoomModulecurrentremoverqst{0, others});
    say(CVmRoomModulecurrentremoverqst{0, mine});
    // Two requests went through, and the two remover messages drew just one reply.
    EXPECT_EQ(typesSent(), (std::vector{34, 34, 51}));

    server.dropConnections();
    // Index 0 exists, so the failure comes from the lost connection and not from the argument.
    EXPECT_EQ(queues->CancelAll(0), RESULT_NOT_INITIALIZED);
}
