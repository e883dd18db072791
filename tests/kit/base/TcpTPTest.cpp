/*
 * Tests the TP client over TCP against a bare peer, with the bytes of both directions written out.
 * A message begins with a byte for its type, and numbers are little endian. Most tests start with
 * connect(), which goes through the handshake. After that the peer reads exact lengths, so an
 * answer left unread would shift whatever is compared next. Long waits are passed with advance()
 * instead of being slept through.
 */
#include "kit/base/TPPeer.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class TcpTPTest : public KitTest {
protected:
    void connect() {
        user_.connect(CONNECTION_TP_TCP, {"127.0.0.1", server_.port()});
        peer_ = server_.accept();
        // Type 00 asks to be let in: a length of 2 and the name "id". Type 01 with a zero lets the
        // client in.
        EXPECT_EQ(peer_.receive(4), "00 02 6964"_hex);
        peer_.send("01 00000000"_hex);
        ASSERT_TRUE(beatUntil([this] { return !user_.results.empty(); }));
        ASSERT_THAT(user_.results, ElementsAre(RESULT_OK));
    }

    template <class T>
    T option(uint32_t number) {
        // Starts at zero, so an option that isn't filled in reads as 0.
        T value{};
        user_.transport->GetOption(number, &value);
        return value;
    }

    TcpServer server_;
    TcpPeer peer_{-1};
    TPUser user_;
};

TEST_F(TcpTPTest, IsMadeOverTheConnectionsThatExist) {
    const auto make = [](int type) {
        CSmartPointerT<IConnector> connector;
        const int result = CTPMgr::Instance().CreateThreadProxyConnector(type, connector);
        EXPECT_EQ(bool(connector), result == RESULT_OK);
        return result;
    };
    for (int type : {CONNECTION_TCP, CONNECTION_UDP, CONNECTION_PROXY, CONNECTION_DETECTION,
                     CONNECTION_TP_TCP, CONNECTION_TP_DETECTION, CONNECTION_TP_UDP})
        EXPECT_EQ(make(type), RESULT_OK) << type;
    for (int type : {0, 5, 0x10003, 0x20001})
        EXPECT_EQ(make(type), RESULT_INVALID_ARGUMENT) << type;
}

TEST_F(TcpTPTest, CarriesMessagesBothWays) {
    connect();
    // One more than a length byte can hold. The message therefore goes out as type 05 with a
    // length of four bytes, 1 + 4 + 256 = 261 bytes in all.
    const std::string large(256, 'x');

    user_.send("hi");
    user_.send(large);
    EXPECT_EQ(peer_.receive(4), "04 02 6869"_hex);
    EXPECT_EQ(peer_.receive(261), "05 00010000"_hex + large);

    // Three messages in one write: "a", a 03 without content, and "bc" in the long form though it
    // is short. The user gets only the two with data.
    peer_.send("04 01 61 03 05 02000000 6263"_hex);
    ASSERT_TRUE(beatUntil([&] { return user_.received.size() == 2; }));
    EXPECT_THAT(user_.received, ElementsAre("a", "bc"));
}

TEST_F(TcpTPTest, ReadsAStreamThatIsCutAnywhere) {
    connect();
    const std::string text(300, 'y');
    // 5 + 1 + 5 + 305 + 9 = 325 bytes, so there are 324 places to cut. The length 2c010000 is 300.
    const std::string stream =
        "04 03 616263 03 06 78563412"_hex + "05 2c010000"_hex + text + "0c 01000000 00000000"_hex;
    for (size_t cut = 1; cut < stream.size(); ++cut) {
        peer_.send(stream.substr(0, cut));
        // Gives the client a chance to read the first part alone.
        std::this_thread::sleep_for(50us);
        peer_.send(stream.substr(cut));
        // 07 brings back the four bytes of 06, and 0d the first number of 0c. The second number of
        // 0d is read below but not compared; left in the stream, it would spoil the next round.
        EXPECT_EQ(peer_.receive(5), "07 78563412"_hex);
        EXPECT_EQ(peer_.receive(5), "0d 01000000"_hex);
        peer_.receive(4);
    }
    // Two messages from each round; 06 and 0c are answered without reaching the user.
    ASSERT_TRUE(beatUntil([&] { return user_.received.size() == 2 * (stream.size() - 1); }));
    for (size_t i = 0; i < user_.received.size(); i += 2) {
        EXPECT_EQ(user_.received[i], "abc");
        EXPECT_EQ(user_.received[i + 1], text);
    }
}

// Each ends the connection at once, with one report.
TEST_F(TcpTPTest, EndsOnWhatHasNoPlaceInTheProtocol) {
    const std::string bad[] = {
        "10"_hex,               // no such message
        "00 00"_hex,            // only a client asks to be let in
        "08 00000000 0100"_hex, // belongs to UDP
        "0b 00 00000000 01"_hex,
        "05 ffffffff 00"_hex, // 4 GiB to come
    };
    for (const std::string& bytes : bad) {
        TPUser user;
        user.connect(CONNECTION_TP_TCP, {"127.0.0.1", server_.port()});
        TcpPeer peer = server_.accept();
        // Takes the request off the stream, so that the read after the bad bytes sees only what
        // they lead to.
        peer.receive(4);
        peer.send("01 00000000"_hex);
        ASSERT_TRUE(beatUntil([&] { return user.transport; }));

        peer.send(bytes);
        EXPECT_TRUE(beatUntil([&] { return !user.ends.empty(); })) << testing::PrintToString(bytes);
        // Nothing more is sent, not even a farewell: the stream just ends.
        EXPECT_EQ(peer.receive(1), "");
        // One more beat, in which a second report would show up.
        mainThread()->OnHeartBeat();
        EXPECT_THAT(user.ends, ElementsAre(RESULT_WRONG_STATE));
    }
}

TEST_F(TcpTPTest, TellsOnceWhyItCouldNotConnect) {
    const struct {
        std::string id, answer;
        int result;
    } cases[] = {
        {"id", "", RESULT_CONNECT_FAILED},                // the server hangs up
        {"id", "04 01 61"_hex, RESULT_CONNECT_FAILED},    // data before we were let in
        {"id", "02 1e270000"_hex, RESULT_CONNECT_FAILED}, // refused
        {"\x01", "", RESULT_INVALID_ARGUMENT},
        {std::string(256, 'i'), "", RESULT_UNEXPECTED},
    };
    for (const auto& [id, answer, result] : cases) {
        TPUser user;
        user.connect(CONNECTION_TP_TCP, {"127.0.0.1", server_.port()}, id);
        TcpPeer peer = server_.accept();
        // The four bytes are the request for "id". The rows with the other ids have no such
        // request to wait for; a name of 256 bytes doesn't even fit its length byte.
        if (result == RESULT_CONNECT_FAILED) peer.receive(4);
        peer.send(answer);
        // In the rows without an answer, hanging up is the answer.
        if (answer.empty()) peer.close();
        EXPECT_TRUE(beatUntil([&] { return !user.results.empty(); }));
        mainThread()->OnHeartBeat();
        EXPECT_THAT(user.results, ElementsAre(result));
        // A connection that was never made must not report an end as well.
        EXPECT_THAT(user.ends, IsEmpty());
    }
}

TEST_F(TcpTPTest, KeepsAnIdleConnectionAliveAndEndsASilentOne) {
    connect();
    advance(11s);
    EXPECT_EQ(peer_.receive(1), "03"_hex);

    uint8_t on = 1;
    user_.transport->SetOption(TP_OPT_LOST_RATE_ENABLE, &on);
    advance(11s);
    EXPECT_EQ(peer_.receive(1), "0c"_hex); // what was sent so far hasn't been compared yet
    // The rest of the probe, which is nine bytes long.
    peer_.receive(8);

    // The peer has been silent since it let the client in; what the client sends itself doesn't
    // count as a sign of life.
    advance(120s);
    ASSERT_TRUE(beatUntil([&] { return !user_.ends.empty(); }));
    EXPECT_THAT(user_.ends, ElementsAre(RESULT_CONNECT_FAILED));
}

TEST_F(TcpTPTest, MeasuresRoundTripAndLoss) {
    connect();
    EXPECT_EQ(user_.transport->GetOption(TP_OPT_LOST_RATE, nullptr), RESULT_INVALID_ARGUMENT);
    uint32_t rate = 0;
    // Before the first comparison there is no rate to give.
    EXPECT_EQ(user_.transport->GetOption(TP_OPT_LOST_RATE, &rate), RESULT_NOT_INITIALIZED);

    const auto answerLate = [&](std::chrono::milliseconds delay) {
        // 07 carries the time at which the question was asked. Setting it back by the delay makes
        // the round trip look that long without any waiting.
        peer_.send("07"_hex + number(GetTickCount() - delay / 1ms));
        peer_.send("06 00000000"_hex); // once it is answered, the answer before it was read
        peer_.receive(5);
        return option<uint32_t>(TP_OPT_CURRENT_RTT);
    };
    EXPECT_NEAR(answerLate(200ms), 200, 15);
    // 190 after 200 leaves the value at 200, while the fall to 100 below is taken over.
    EXPECT_NEAR(answerLate(190ms), 200, 15); // small falls are noise
    EXPECT_NEAR(answerLate(100ms), 100, 15);
    EXPECT_LT(answerLate(0ms), 15);

    uint8_t on = 1;
    user_.transport->SetOption(TP_OPT_LOST_RATE_ENABLE, &on);
    advance(11s);
    const std::string probe = peer_.receive(9);
    ASSERT_EQ(probe[0], 0x0c);
    EXPECT_EQ(probe.substr(5), number(4 + 4 * 5)); // the request and four answers
    // The 24 bytes and the probe's own nine make 33. The peer claims to have got 11, so 22 of 33
    // are lost, which is 66 percent rounded down. The 06 behind it is answered only after the
    // report was read.
    peer_.send("0d"_hex + probe.substr(1, 4) + number(11) + "06 00000000"_hex); // of 33 by now
    peer_.receive(5);
    EXPECT_EQ(option<uint32_t>(TP_OPT_LOST_RATE), 66);
}

TEST_F(TcpTPTest, HoldsItsUserBackWhileThePeerDoesNotRead) {
    connect();
    const std::string message(10000, 'x');
    int sent = 0;
    // Ends with the first refusal. The refused message isn't counted and must not reach the peer,
    // or the last comparison would find it in place of "more".
    for (; user_.send(message) == RESULT_OK; ++sent) std::this_thread::sleep_for(10us);

    for (int i = 0; i < sent; ++i)
        ASSERT_EQ(peer_.receive(10005), "05 10270000"_hex + message) << i;
    // The user is called once there is room again, and only then tries the next message.
    EXPECT_TRUE(beatUntil([this] { return user_.sendCalls > 0; }));
    EXPECT_EQ(user_.send("more"), RESULT_OK);
    EXPECT_EQ(peer_.receive(6), "04 04"_hex + "more");
}

TEST_F(TcpTPTest, TakesItsLeave) {
    connect();
    user_.transport->Disconnect(7);
    // The reason given to Disconnect() travels as the number behind 02.
    EXPECT_EQ(peer_.receive(6), "02 07000000"_hex);
    EXPECT_EQ(user_.send("late"), RESULT_WRONG_STATE);
}

TEST_F(TcpTPTest, GoesDownWithTheKitsWhateverItIsDoing) {
    connect();
    // Never answers, so the second connection is still being made when everything goes down.
    UdpPeer silent;
    TPUser knocking;
    knocking.connect(CONNECTION_TP_UDP, silent.address());
    // Leaves data under way in both directions, along with questions that want an answer.
    for (int i = 0; i < 100; ++i) {
        user_.send(std::string(10000, 'x'));
        peer_.send("04 01 61 06 00000000"_hex);
    }
    CThreadManager::Shutdown();
    // Shutting down must not report a result to a user who is still waiting.
    EXPECT_THAT(knocking.results, IsEmpty());
}

} // namespace
