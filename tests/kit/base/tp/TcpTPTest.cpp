/*
 * Tests the client's side of the TP protocol over TCP. TPUser is the client under test, while
 * TcpPeer plays the server with raw bytes, so the tests fix the exact form of each message: a type
 * byte, then its fields, with numbers in little-endian order. Each connection begins with a
 * request that carries the client's id and counts as made only when the server has let it in.
 * Received bytes are compared in sequence, so a message too many or too few shows in the next
 * comparison.
 */
#include "support/kit/TPPeer.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class TcpTPTest : public TPTest {
protected:
    /// The server's end of the connection.
    TcpPeer connect(TPUser& user, int type = CONNECTION_TP_TCP) {
        user.connect(type, {"127.0.0.1", server_.port()});
        TcpPeer peer = server_.accept();
        // The length 2 and the letters of "id".
        EXPECT_EQ(peer.receive(4), "00 02 6964"_hex);
        peer.send("01 00000000"_hex);
        EXPECT_THAT(awaited(user.results), ElementsAre(RESULT_OK));
        return peer;
    }
    void connect() { peer_ = connect(user_); }

    /// Returns once everything sent before was read. The answer takes five bytes.
    void settle() {
        // The client answers 06 with 07 and the same four bytes. A stream keeps its order, so by
        // then it has handled all that came before.
        peer_.send("06 53455454"_hex);
        EXPECT_EQ(peer_.receive(5), "07 53455454"_hex);
    }

    TcpServer server_;
    TcpPeer peer_{-1};
    TPUser user_;
};

TEST_F(TcpTPTest, IsMadeOverTheConnectionsThatExist) {
    const auto make = [](int type) {
        CSmartPointerT<IConnector> connector;
        const int result = CTPMgr::Instance().CreateThreadProxyConnector(type, connector);
        // A refused type must leave the pointer empty.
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
    peer_ = connect(user_, CONNECTION_TP_DETECTION);
    EXPECT_EQ(user_.get(TP_OPT_TRANSPORT_TYPE), CONNECTION_TP_TCP);
    // 255 is the largest length that fits the one byte of message 04. One more needs message 05
    // with four bytes, where 256 is written 00010000.
    const std::string small(255, 's'), large(256, 'x');

    user_.send(small);
    // Puts nothing on the wire: the bytes of the large message follow directly on those of the
    // small one.
    user_.send("");
    user_.send(large);
    EXPECT_EQ(peer_.receive(257), "04 ff"_hex + small);
    EXPECT_EQ(peer_.receive(261), "05 00010000"_hex + large);

    // Between the two messages with data come 03 and a second 01, neither of which may reach the
    // user.
    peer_.send("04 01 61 03 01 00000000 05 02000000 6263"_hex);
    ASSERT_TRUE(beatUntil([&] { return user_.received.size() == 2; }));
    EXPECT_THAT(user_.received, ElementsAre("a", "bc"));
}

TEST_F(TcpTPTest, ReadsAStreamThatIsCutAnywhere) {
    connect();
    const std::string text(300, 'y');
    const std::string stream =
        "04 03 616263 03 06 78563412"_hex + "05 2c010000"_hex + text + "0c 01000000 00000000"_hex;
    // The stream is 325 bytes long and is cut once at each place from 1 to 324, so every length,
    // number and text gets split somewhere.
    for (size_t cut = 1; cut < stream.size(); ++cut) {
        peer_.send(stream.substr(0, cut));
        // Lets the client read the first part before the rest is sent.
        pass(0s);
        peer_.send(stream.substr(cut));
        EXPECT_EQ(peer_.receive(5), "07 78563412"_hex);
        EXPECT_EQ(peer_.receive(5), "0d 01000000"_hex);
        // The 5 bytes are the server's answer that let the client in; each round adds a whole
        // stream, so the first one reports 5 + 325 = 330.
        EXPECT_EQ(peer_.receive(4), number(5 + cut * stream.size())); // all that it has got
    }
    ASSERT_TRUE(beatUntil([&] { return user_.received.size() == 2 * (stream.size() - 1); }));
    for (size_t i = 0; i < user_.received.size(); i += 2) {
        EXPECT_EQ(user_.received[i], "abc");
        EXPECT_EQ(user_.received[i + 1], text);
    }
}

TEST_F(TcpTPTest, EndsWithOneReport) {
    const struct {
        std::vector<std::string> parts;
        int reason = RESULT_WRONG_STATE;
    } cases[] = {
        {{"10"_hex}},               // no such message
        {{"00 00"_hex}},            // only a client asks to be let in
        {{"08 00000000 0100"_hex}}, // belongs to UDP
        {{"0b 00 00000000 01"_hex}},
        {{"05 ffffffff 00"_hex}},                       // 4 GiB to come
        {{"05 01"_hex, "000001"_hex}},                  // a byte above 16 MiB
        {{"02 1e270000 04 01 61"_hex}, RESULT_TIMEOUT}, // the server's own reason
    };
    for (const auto& [parts, reason] : cases) {
        SCOPED_TRACE(testing::PrintToString(parts));
        TPUser user;
        TcpPeer peer = connect(user);
        for (const std::string& part : parts) {
            peer.send(part);
            pass(0s);
        }
        // An empty read means that the client has hung up by itself.
        EXPECT_EQ(peer.receive(1), "");
        EXPECT_THAT(awaited(user.ends), ElementsAre(reason));
        EXPECT_THAT(user.received, IsEmpty());
    }

    connect();
    // Two bytes are announced and one is sent. The unfinished message is discarded, and the lost
    // connection is told as a socket failure, unlike the broken rules above.
    peer_.send("04 02 61"_hex);
    peer_.reset();
    EXPECT_THAT(awaited(user_.ends), ElementsAre(RESULT_SOCKET_FAILED));
    EXPECT_THAT(user_.received, IsEmpty());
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
        {std::string(256, 'i'), "", RESULT_INVALID_ARGUMENT},
    };
    for (const auto& [id, answer, result] : cases) {
        TPUser user;
        user.connect(CONNECTION_TP_TCP, {"127.0.0.1", server_.port()}, id);
        TcpPeer peer = server_.accept();
        // An id that can't be sent is noticed only once the TCP connection stands, so accept
        // succeeds in each case, but no request follows that could be read.
        if (result == RESULT_CONNECT_FAILED) peer.receive(4);
        peer.send(answer);
        if (answer.empty()) peer.close();
        EXPECT_THAT(awaited(user.results), ElementsAre(result));
        // What never became a connection is told as a result and must not be told as an end too.
        EXPECT_THAT(user.ends, IsEmpty());
    }
}

TEST_F(TcpTPTest, HangsUpOnAServerThatDoesNotAnswerInTimeOrIsNoLongerWanted) {
    TPUser leaving;
    leaving.connect(CONNECTION_TP_TCP, {"127.0.0.1", server_.port()});
    TcpPeer left = server_.accept();
    left.receive(4);
    leaving.cancel();
    EXPECT_EQ(left.receive(1), "");

    // The TCP connection stands at once, so the 3 s have to cover the wait for the server's answer
    // as well.
    user_.connect(CONNECTION_TP_TCP, {"127.0.0.1", server_.port()}, "id", 3s);
    peer_ = server_.accept();
    peer_.receive(4);
    pass(3s);
    EXPECT_EQ(peer_.receive(1), "");
    EXPECT_THAT(awaited(user_.results), ElementsAre(RESULT_CONNECT_TIMEOUT));
    // Checked last, so that a late result of the cancelled attempt had its chance.
    EXPECT_THAT(leaving.results, IsEmpty());
}

TEST_F(TcpTPTest, KeepsAnIdleConnectionAliveAndEndsASilentOne) {
    connect();
    // The second tick, at 20.01 s, comes only 9.98 s after the first. It must send all the same,
    // though a full 10 s have not passed since the last message.
    for (const auto tick : {10'030ms, 9'980ms}) { // each is late by another fraction
        KitClock::jump(tick);
        pass(0s);
        EXPECT_EQ(peer_.receive(1), "03"_hex);
    }

    pass(5s);
    user_.send("a"); // does as well
    pass(5s);
    // Several periods are missed at once and made up for by a single 03. The server has been
    // silent for 20.01 + 90 = 110.01 s by now, which is still borne; ten more seconds are not.
    pass(80s);
    EXPECT_EQ(peer_.receive(4), "04 01 61 03"_hex);
    EXPECT_THAT(told(user_.ends), IsEmpty());

    pass(10s);
    EXPECT_THAT(awaited(user_.ends), ElementsAre(RESULT_CONNECT_FAILED));
}

TEST_F(TcpTPTest, MeasuresRoundTripAndLoss) {
    connect();
    uint32_t rate = 0;
    EXPECT_EQ(user_.transport->GetOption(TP_OPT_LOST_RATE, &rate), RESULT_NOT_INITIALIZED);

    // The client takes the time in the answer for the moment of its own request, so an answer
    // dated 200 ms back reads as a round trip of 200 ms.
    const auto answerLate = [&](uint32_t milliseconds) {
        peer_.send("07"_hex + number(GetTickCount() - milliseconds));
        settle();
        return user_.get(TP_OPT_CURRENT_RTT);
    };
    EXPECT_NEAR(answerLate(200), 200, 4);
    EXPECT_NEAR(answerLate(185), 200, 4); // small falls are noise
    // A rise is taken over at once, even a small one, and so is the large fall that follows; only
    // the fall from 200 to 185 was ignored.
    EXPECT_NEAR(answerLate(210), 210, 4);
    EXPECT_NEAR(answerLate(0), 0, 4);

    user_.set<uint8_t>(TP_OPT_LOST_RATE_ENABLE, 1);
    pass(11s);
    const std::string probe = peer_.receive(9);
    ASSERT_EQ(probe.substr(0, 1), "0c"_hex);
    EXPECT_EQ(probe.substr(5), number(4 + 4 * 5));          // the request and four answers
    // The probe itself takes 9 bytes, so 24 + 9 = 33 were sent. With 11 of them received 22 are
    // lost, which is 66 percent when rounded down.
    peer_.send("0d"_hex + probe.substr(1, 4) + number(11)); // of 33 by now
    pass(10s);
    EXPECT_EQ(user_.get(TP_OPT_LOST_RATE), 66);
    EXPECT_EQ(peer_.receive(5).substr(0, 1), "06"_hex); // with nothing new to compare

    // The largest distance between two times.
    peer_.send("0d"_hex + number(GetTickCount() - user_.get(TP_OPT_CURRENT_RTT) + 0x80000000) +
               number(0));
    settle();
    // By the same sum a count of 0 would make 100 percent, so the rate shows that this answer was
    // not used.
    EXPECT_EQ(user_.get(TP_OPT_LOST_RATE), 66);
}

TEST_F(TcpTPTest, HoldsItsUserBackWhileThePeerDoesNotRead) {
    connect();
    const std::string message(10000, 'x');
    int sent = 0;
    while (user_.send(message) == RESULT_OK) ASSERT_LT(++sent, 10000);

    // Every message that was accepted arrives whole, and "more" comes right after them below: the
    // one that was refused was not sent in part.
    for (int i = 0; i < sent; ++i)
        ASSERT_EQ(peer_.receive(10005), "05 10270000"_hex + message) << i;
    // Once there is room again the user is told so, and need not keep trying.
    EXPECT_TRUE(beatUntil([this] { return user_.sendCalls > 0; }));
    EXPECT_EQ(user_.send("more"), RESULT_OK);
    EXPECT_EQ(peer_.receive(6), "04 04"_hex + "more");
}

TEST_F(TcpTPTest, TakesItsLeave) {
    connect();
    user_.transport->Disconnect(7);
    // The reason goes out before the connection is closed, although nothing is accepted from the
    // user any more.
    EXPECT_EQ(peer_.receive(6), "02 07000000"_hex);
    EXPECT_EQ(user_.send("late"), RESULT_WRONG_STATE);
}

TEST_F(TcpTPTest, GoesDownWithTheKitsWhateverItIsDoing) {
    connect();
    UdpPeer silent;
    TPUser knocking;
    knocking.connect(CONNECTION_TP_UDP, silent.address());
    // Leaves work of every kind behind: large messages that the peer does not read, incoming ones
    // not yet handled and answers still to be sent, while the other user waits for a UDP peer that
    // says nothing.
    for (int i = 0; i < 100; ++i) {
        user_.send(std::string(10000, 'x'));
        peer_.send("04 01 61 06 00000000"_hex);
    }
    CThreadManager::Shutdown();
    // The attempt is dropped without a word, as its user must not be called during the shutdown.
    EXPECT_THAT(knocking.results, IsEmpty());
}

} // namespace
