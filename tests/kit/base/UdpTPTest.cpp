/*
 * Tests the TP client over UDP, mostly against a bare peer that handles single datagrams, and once
 * against another client over a bad path. Types 08 and 09 carry numbered reliable messages and 0e
 * those of a channel; 0a asks for missing numbers and 0b acknowledges. The byte behind 0a and 0b
 * is 00 for the reliable messages and otherwise the channel. Tests first settle(), so that the
 * client has read what was sent, and then advance() the time on which asking and repeating depend.
 */
#include "kit/base/LossyRelay.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class UdpTPTest : public KitTest {
protected:
    void connect() {
        user_.connect(CONNECTION_TP_UDP, peer_.address());
        EXPECT_EQ(peer_.receive(), "00 02 6964"_hex);
        peer_.send("01 00000000"_hex);
        ASSERT_TRUE(beatUntil([this] { return user_.transport; }));
        EXPECT_EQ(receive()[0], 6); // measures the way at once
    }

    /// The next datagram that isn't a late repetition of the request.
    std::string receive() {
        std::string datagram = peer_.receive();
        while (datagram.starts_with('\0')) datagram = peer_.receive();
        return datagram;
    }

    void sendOnChannel(std::string_view message, uint8_t channel) {
        CDataPackage package = CDataPackage::View(message.data(), message.size());
        EXPECT_EQ(user_.transport->SendDataByUDP(package, 2, 750, channel), RESULT_OK);
    }
    std::string reliable(uint32_t sequence, const std::string& text) {
        // Type, number in four bytes, length in two, then the text: seven bytes in front of it.
        return "08"_hex + number(sequence) + number(text.size(), 2) + text;
    }
    std::string onChannel(uint32_t sequence, const std::string& text) {
        // As above, but with the channel behind the length, here channel 1.
        return "0e"_hex + number(sequence) + number(text.size(), 2) + "01"_hex + text;
    }

    /// Returns once everything sent before was read and answered.
    void settle() {
        // The client answers 06 with the same four bytes behind 07. Datagrams that come before
        // this answer are thrown away, so a test has to receive what it wants to compare before it
        // settles.
        peer_.send("06 53455454"_hex);
        while (receive() != "07 53455454"_hex) {
        }
    }

    bool hasReceived(size_t messages) {
        return beatUntil([&] { return user_.received.size() >= messages; });
    }

    UdpPeer peer_;
    TPUser user_;
};

TEST_F(UdpTPTest, RepeatsItsRequestAndGivesUpAfterAWhile) {
    user_.connect(CONNECTION_TP_UDP, peer_.address());
    // The first request goes out at once and the 51st after five seconds. Each round must bring
    // one and no result yet; the last step of 100 ms then ends the attempt.
    for (int i = 0; i < 51; ++i) {
        EXPECT_EQ(peer_.receive(), "00 02 6964"_hex);
        EXPECT_THAT(user_.results, IsEmpty());
        advance(100ms);
    }
    EXPECT_TRUE(beatUntil([this] { return !user_.results.empty(); }));
    EXPECT_THAT(user_.results, ElementsAre(RESULT_CONNECT_FAILED));
}

TEST_F(UdpTPTest, ReadsSeveralMessagesOfOneDatagram) {
    connect();
    // A 03 without content, a question and the message "hi" share the datagram, and none may hide
    // the next.
    peer_.send("03 06 78563412 04 02 6869"_hex);
    EXPECT_EQ(receive(), "07 78563412"_hex);
    EXPECT_TRUE(hasReceived(1));
    EXPECT_THAT(user_.received, ElementsAre("hi"));

    user_.send("plain");
    EXPECT_EQ(receive(), "04 05"_hex + "plain");
}

TEST_F(UdpTPTest, EndsOnDatagramsThatAreNotWhole) {
    // A message has to end within its datagram, so there is no waiting for the rest as over TCP.
    // The first row promises five bytes and brings two; the fourth promises 255 numbers and brings
    // one.
    const struct {
        std::string datagram;
        bool toldToPeer;
    } cases[] = {
        {"04 05 6162"_hex, true},
        {"05 ffffffff 00"_hex, true},
        {"08 00000000 ffff 00"_hex, true},
        {"0a 00 ff 00000000"_hex, true},
        {"09 00000000 0100 01000001 61"_hex, true}, // a message above 16 MiB
        {"06 00"_hex, false},
        {"10"_hex, false},
    };
    for (const auto& [datagram, toldToPeer] : cases) {
        TPUser user;
        UdpPeer peer;
        user.connect(CONNECTION_TP_UDP, peer.address());
        peer.receive();
        peer.send("01 00000000"_hex);
        ASSERT_TRUE(beatUntil([&] { return user.transport; }));
        // Skips repeated requests up to the first measurement, so that the next datagram belongs
        // to the row.
        while (peer.receive()[0] != 6) {
        }

        peer.send(datagram);
        // The farewell goes out five times, as a single datagram may get lost.
        for (int i = 0; toldToPeer && i < 5; ++i) EXPECT_EQ(peer.receive(), "02 00000000"_hex);
        EXPECT_TRUE(beatUntil([&] { return !user.ends.empty(); }))
            << testing::PrintToString(datagram);
        mainThread()->OnHeartBeat();
        EXPECT_THAT(user.ends, ElementsAre(RESULT_WRONG_STATE));
    }
}

TEST_F(UdpTPTest, TellsASilentPeerThatItGoes) {
    connect();
    // Over 120 seconds without a word from the peer. What the client has sent meanwhile is skipped
    // until its farewell.
    advance(121s);
    std::string datagram = receive();
    while (datagram[0] != 2) datagram = receive();
    EXPECT_EQ(datagram, "02 1e270000"_hex);
    EXPECT_TRUE(beatUntil([this] { return !user_.ends.empty(); }));
    EXPECT_THAT(user_.ends, ElementsAre(RESULT_CONNECT_FAILED));
}

TEST_F(UdpTPTest, SplitsAndJoinsLargeReliableMessages) {
    connect();
    // 1360 bytes are the most that one datagram carries, so the 3000 bytes become 1360 + 1360 +
    // 280.
    const std::string a(1360, 'a'), b(1360, 'b'), c(280, 'c');
    user_.sendReliably("first");
    user_.sendReliably(a + b + c);
    EXPECT_EQ(receive(), reliable(0, "first"));
    // Only the first part is of type 09: 5005 is its length of 1360 and b80b0000 the whole length
    // of 3000. The other parts look like messages of their own, and the whole length tells how
    // many bytes still belong together.
    EXPECT_EQ(receive(), "09 01000000 5005 b80b0000"_hex + a);
    EXPECT_EQ(receive(), reliable(2, b));
    EXPECT_EQ(receive(), reliable(3, c));

    // The same in the other direction: five bytes are announced, "he" and "llo" fill them, and
    // "next" starts a new message.
    peer_.send("09 00000000 0200 05000000 6865"_hex);
    peer_.send(reliable(1, "llo"));
    peer_.send(reliable(2, "next"));
    EXPECT_TRUE(hasReceived(2));
    EXPECT_THAT(user_.received, ElementsAre("hello", "next"));
}

TEST_F(UdpTPTest, AsksForMissingReliableMessagesAndKeepsTheirOrder) {
    connect();
    peer_.send(reliable(0, "0"));
    peer_.send(reliable(2, "2"));
    peer_.send(reliable(2, "2"));
    peer_.send(reliable(4, "4"));
    // Without this the time could move before the client has seen the gaps.
    settle();
    advance(400ms);
    // Two numbers are missing, 1 and 3. The second copy of 2 changes nothing.
    EXPECT_EQ(receive(), "0a 00 02 01000000 03000000"_hex);

    // 3 comes first but has to wait for 1, which then releases all that were held back.
    peer_.send(reliable(3, "3"));
    peer_.send(reliable(1, "1"));
    EXPECT_TRUE(hasReceived(5));
    EXPECT_THAT(user_.received, ElementsAre("0", "1", "2", "3", "4"));

    advance(400ms);
    EXPECT_EQ(receive(), "0b 00 05000000 01"_hex); // acknowledges all below 5
}

TEST_F(UdpTPTest, SendsReliableMessagesAgainUntilTheyArrive) {
    connect();
    // Settles first, so that the bytes are counted after the latest acknowledgement was read. It
    // also swallows repetitions, which therefore have to be received before.
    const auto held = [this] {
        settle();
        uint32_t bytes = 0;
        user_.transport->GetOption(TP_OPT_TRANSPORT_SNDBUF, &bytes);
        return bytes;
    };
    for (const char* text : {"0", "1", "2", "3"}) {
        user_.sendReliably(text);
        receive();
    }
    // A message counts with its header: seven bytes and one of text.
    EXPECT_EQ(held(), 4 * 8);

    peer_.send("0b 00 00000000 01"_hex); // nothing has arrived
    EXPECT_EQ(held(), 4 * 8);
    // Asking for 1 says that 0 has arrived, so one of the four is let go. 2 isn't asked for, but
    // stays until it is acknowledged.
    peer_.send("0a 00 02 01000000 03000000"_hex);
    EXPECT_EQ(receive(), reliable(1, "1"));
    EXPECT_EQ(receive(), reliable(3, "3"));
    EXPECT_EQ(held(), 3 * 8);
    // Here the last byte is 00 instead of 01, and that makes the client repeat at once from 2 on.
    peer_.send("0b 00 02000000 00"_hex); // everything after it again
    EXPECT_EQ(receive(), reliable(2, "2"));
    EXPECT_EQ(receive(), reliable(3, "3"));

    advance(2s); // nothing heard
    EXPECT_EQ(receive(), reliable(2, "2"));
    EXPECT_EQ(receive(), reliable(3, "3"));
    // Names the next number expected: 4 acknowledges 0 to 3, and nothing is held any more.
    peer_.send("0b 00 04000000 01"_hex);
    EXPECT_EQ(held(), 0);
}

TEST_F(UdpTPTest, BringsEverythingInOrderOverABadPath) {
    LossyRelay path({.dropped = 10, .repeated = 5, .delayed = 5});
    TPUser users[2];
    for (int end : {0, 1}) users[end].connect(CONNECTION_TP_UDP, path.address(end));
    ASSERT_TRUE(beatUntil([&] { return users[0].transport && users[1].transport; }));

    std::vector<std::string> messages;
    // The number in front makes each message different. The lengths grow from 1 to 8486 bytes, so
    // the later ones are split into as many as seven parts.
    for (int i = 0; i < 500; ++i) messages.push_back(std::to_string(i) + std::string(i * 17, 'x'));
    size_t sent[2] = {};
    EXPECT_TRUE(beatUntil([&] {
        // Time has to move in each round, or lost datagrams would never be asked for or repeated.
        advance(20ms);
        // Each side sends until it is refused, and sent[] remembers where to go on in the next
        // round.
        for (int end : {0, 1})
            while (sent[end] < messages.size() &&
                   users[end].sendReliably(messages[sent[end]]) == RESULT_OK)
                ++sent[end];
        return users[0].received.size() + users[1].received.size() == 2 * messages.size();
    }));
    EXPECT_EQ(users[0].received, messages);
    EXPECT_EQ(users[1].received, messages);
}

TEST_F(UdpTPTest, RefusesReliableMessagesWhileTooMuchIsUnderWay) {
    connect();
    const std::string text(1360, 'x');
    // 262144 / 1360 gives 192 messages, which all have to be accepted and are read but not
    // acknowledged.
    for (uint32_t i = 0; i < 262144 / text.size(); ++i) {
        ASSERT_EQ(user_.sendReliably(text), RESULT_OK);
        ASSERT_EQ(receive(), reliable(i, text));
    }
    // The first that is refused waits in between.
    EXPECT_TRUE(beatUntil([&] { return user_.sendReliably(text) == RESULT_NO_ROOM; }));

    // The number is 16777215, far above those in use, so it acknowledges whatever is under way and
    // makes room.
    peer_.send("0b 00 ffffff00 01"_hex);
    EXPECT_TRUE(beatUntil([this] { return user_.sendCalls > 0; }));
    EXPECT_EQ(user_.sendReliably("again"), RESULT_OK);
}

TEST_F(UdpTPTest, GivesUpOnDataThatIsNeverSentAgain) {
    connect();
    // 0 and 1 are missing and are never sent, though the client asks for them.
    peer_.send(reliable(2, "2"));
    settle();
    advance(400ms);
    EXPECT_EQ(receive(), "0a 00 02 00000000 01000000"_hex);
    advance(60s);
    // A sign of life halfway: 121 seconds of silence would end with RESULT_CONNECT_FAILED instead.
    settle(); // not silent, but without the data
    advance(61s);
    EXPECT_TRUE(beatUntil([this] { return !user_.ends.empty(); }));
    EXPECT_THAT(user_.ends, ElementsAre(RESULT_DATA_LOST));
}

TEST_F(UdpTPTest, DeliversChannelDataAtOnceUnlessToldToOrderIt) {
    connect();
    // The second 1 is dropped, so five datagrams make four messages, in the order in which they
    // came.
    for (uint32_t number : {0, 2, 1, 1, 4}) peer_.send(onChannel(number, std::to_string(number)));
    EXPECT_TRUE(hasReceived(4));
    EXPECT_THAT(user_.received, ElementsAre("0", "2", "1", "4"));
    EXPECT_EQ(receive(), "0b 01 00000000 01"_hex);

    advance(400ms);
    peer_.send(onChannel(5, "5"));
    // Only 3 is missing by now, because 1 did come after 2.
    EXPECT_EQ(receive(), "0a 01 01 03000000"_hex);
}

TEST_F(UdpTPTest, SkipsGapsInOrderedChannelDataAfterAWhile) {
    connect();
    uint16_t wait = 750;
    uint8_t ordered = 1;
    user_.transport->SetOption(TP_OPT_CHANNEL_MAX_WAIT, &wait);
    user_.transport->SetOption(TP_OPT_CHANNEL_ORDERED, &ordered);

    // 1 and 2 are put in order. 4 waits for the missing 3, and 7 for 5 and 6.
    for (uint32_t number : {0, 2, 1, 4, 7}) peer_.send(onChannel(number, std::to_string(number)));
    settle();
    EXPECT_TRUE(hasReceived(3));
    advance(400ms); // long enough for one lost packet, not for two
    settle();
    EXPECT_TRUE(hasReceived(4));
    EXPECT_THAT(user_.received, ElementsAre("0", "1", "2", "4"));
    // 800 ms in all, which is past the 750 set above, so 7 is delivered although 5 and 6 never
    // came.
    advance(400ms);
    EXPECT_TRUE(hasReceived(5));
    EXPECT_EQ(user_.received.back(), "7");
}

TEST_F(UdpTPTest, KeepsTheLatestChannelDataForThoseWhoMissIt) {
    connect();
    // The numbers 0 to 513 are two more than the 512 places kept, so 0 and 1 are overwritten.
    for (int i = 0; i < 514; ++i) {
        sendOnChannel("x" + std::to_string(i), 1);
        ASSERT_EQ(receive(), onChannel(i, "x" + std::to_string(i)));
    }
    peer_.send("0a 01 02 01000000 02000000"_hex);
    EXPECT_EQ(receive(), onChannel(2, "x2")); // the place of 1 was taken by 513

    // One byte more than a datagram carries, and channel data isn't split. The call still returns
    // RESULT_OK.
    sendOnChannel(std::string(1361, 'x'), 1); // never sent
    sendOnChannel("y", 2);
    // Channel 2 counts from 0 on its own, whatever channel 1 has sent.
    EXPECT_EQ(receive(), "0e 00000000 0100 02"_hex + "y");
}

} // namespace
