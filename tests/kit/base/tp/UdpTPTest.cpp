/*
 * Plays the far end of a UDP connection by hand: a bare peer sends and expects exact bytes, while
 * the transport under test runs behind a user that records results, messages and ends. A test
 * first calls connect(), which takes the request and the first probe off the line, so that later
 * receive() calls meet what the test itself provokes. pass() moves the time on for repeats and
 * timeouts, and settle() waits until earlier datagrams have been dealt with. Numbers inside
 * datagrams are little-endian. One test joins two transports through a lossy relay instead.
 */
#include "support/kit/LossyRelay.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class UdpTPTest : public TPTest {
protected:
    // Plays the server: it takes the request, accepts it, and then reads the probe that follows at
    // once. Without that last read the probe would turn up in the test's next receive().
    static void connect(TPUser& user, UdpPeer& peer) {
        user.connect(CONNECTION_TP_UDP, peer.address());
        EXPECT_EQ(peer.receive(), "00 02 6964"_hex);
        peer.send("01 00000000"_hex);
        EXPECT_THAT(awaited(user.results), ElementsAre(RESULT_OK));
        EXPECT_EQ(peer.receive().substr(0, 1), "06"_hex); // measures the way at once
    }
    void connect() { connect(user_, peer_); }

    std::string receive() { return peer_.receive(); }

    void sendOnChannel(std::string_view message, uint8_t channel) {
        CDataPackage package = CDataPackage::View(message.data(), message.size());
        EXPECT_EQ(user_.transport->SendDataByUDP(package, 2, 750, channel), RESULT_OK);
    }
    // The header takes seven bytes: the kind, four of sequence and two of length. So reliable(0,
    // "first") is 08 00000000 0500 and then the text.
    std::string reliable(uint32_t sequence, const std::string& text) {
        return "08"_hex + number(sequence) + number(text.size(), 2) + text;
    }
    // Unlike the reliable form, this one has a channel byte between length and text, here fixed to
    // channel 1.
    std::string onChannel(uint32_t sequence, const std::string& text) {
        return "0e"_hex + number(sequence) + number(text.size(), 2) + "01"_hex + text;
    }

    /// Returns once everything sent before was read and answered.
    void settle() {
        // The transport answers a probe with the same four bytes, so this mark comes back behind
        // whatever the earlier datagrams caused.
        peer_.send("06 53455454"_hex);
        // Drops other datagrams on the way to the answer, so a test must receive() those it cares
        // about first. An empty result means that nothing came and ends the loop with a failure;
        // that leaves settle() but not the calling test.
        for (std::string datagram = receive(); datagram != "07 53455454"_hex; datagram = receive())
            ASSERT_NE(datagram, "");
    }

    bool hasReceived(size_t messages) {
        return beatUntil([&] { return user_.received.size() >= messages; });
    }

    UdpPeer peer_;
    TPUser user_;
};

TEST_F(UdpTPTest, RepeatsItsRequestAndGivesUpAfterAWhile) {
    user_.connect(CONNECTION_TP_UDP, peer_.address());
    // The first request goes out at once and one more follows per 100 ms, so the 51st leaves after
    // 5 s and the failure is due at 5.1 s.
    for (int i = 0; i < 51; ++i) {
        EXPECT_EQ(peer_.receive(), "00 02 6964"_hex);
        EXPECT_THAT(told(user_.results), IsEmpty());
        pass(100ms);
    }
    EXPECT_THAT(awaited(user_.results), ElementsAre(RESULT_CONNECT_FAILED));
    EXPECT_FALSE(peer_.hasMore());
}

TEST_F(UdpTPTest, ReadsSeveralMessagesOfOneDatagram) {
    connect();
    // The 03 message has its length in front and needs no reply here; the probe and the plain text
    // behind it must still be read from the same datagram.
    peer_.send("03 06 78563412 04 02 6869"_hex);
    EXPECT_EQ(receive(), "07 78563412"_hex);
    EXPECT_TRUE(hasReceived(1));
    EXPECT_THAT(user_.received, ElementsAre("hi"));

    user_.send("plain");
    EXPECT_EQ(receive(), "04 05"_hex + "plain");
}

TEST_F(UdpTPTest, EndsWithOneReport) {
    // Most entries claim more than they hold: 04 05 6162 announces five bytes and brings two, and
    // 0a 00 ff lists 255 numbers but holds one. In the last entry a message follows the goodbye
    // and must not be delivered.
    const struct {
        std::string datagram;
        bool toldToPeer;
        int reason = RESULT_WRONG_STATE;
    } cases[] = {
        {"05 0001"_hex, true},
        {"04 05 6162"_hex, true},
        {"05 ffffffff 00"_hex, true},
        {"08 00000000 ffff 00"_hex, true},
        {"0a 00 ff 00000000"_hex, true},
        {"09 00000000 0100 01000001 61"_hex, true},                       // a message above 16 MiB
        {"09 00000000 0100 02000000 61 08 01000000 0200 6263"_hex, true}, // longer than announced
        {"08 000000"_hex, false},
        {"06 00"_hex, false},
        {"00 00"_hex, false},
        {"10"_hex, false},
        {"02 07000000 04 01 61"_hex, false, 7}, // the server's own reason
    };
    for (const auto& [datagram, toldToPeer, reason] : cases) {
        SCOPED_TRACE(testing::PrintToString(datagram));
        TPUser user;
        UdpPeer peer;
        connect(user, peer);

        peer.send(datagram);
        // The second copy meets a connection that has already ended and must bring neither another
        // report nor more goodbyes.
        peer.send(datagram);
        EXPECT_THAT(awaited(user.ends), ElementsAre(reason));
        EXPECT_THAT(user.received, IsEmpty());
        // A goodbye is not acknowledged, so it goes out five times in case some get lost.
        for (int i = 0; toldToPeer && i < 5; ++i) EXPECT_EQ(peer.receive(), "02 00000000"_hex);
        EXPECT_FALSE(peer.hasMore());
    }
}

TEST_F(UdpTPTest, TellsASilentPeerThatItGoes) {
    connect();
    pass(120s);
    EXPECT_THAT(awaited(user_.ends), ElementsAre(RESULT_CONNECT_FAILED));
    EXPECT_EQ(receive().substr(0, 1), "0c"_hex); // a last probe
    for (int i = 0; i < 5; ++i) EXPECT_EQ(receive(), "02 1e270000"_hex);
}

TEST_F(UdpTPTest, CountsItsLossOnceAMinute) {
    connect();
    // Mirrors the transport's own count of bytes sent. Each datagram it sends must be added here,
    // or the comparison with the next probe fails.
    uint32_t sent = 4 + 5, lost = 0; // the request and the first probe
    const auto report = [&](int kilobytes, uint32_t lostOfThese, CTimeValueWrapper after) {
        for (int i = 0; i < kilobytes; ++i) user_.send(std::string(995, 'x'));
        for (int i = 0; i < kilobytes; ++i) receive();
        // The 995 characters and five bytes of framing make 1000 bytes a message.
        sent += kilobytes * 1000;
        pass(after);
        // The count in the probe starts at byte 5 and leaves out the probe itself, so its nine
        // bytes are added afterwards.
        EXPECT_EQ(receive().substr(5), number(sent));
        sent += 9;
        lost += lostOfThese;
        // Answers as if the probe had left 500 ms ago, with a received count that is short by the
        // losses so far. The reply to settle() then costs five more bytes.
        peer_.send("0d"_hex + number(GetTickCount() - 500) + number(sent - lost));
        settle();
        sent += 5;
        return std::pair(user_.get(TP_OPT_LOST_RATE), user_.get(TP_OPT_LOST_RATE_INTERVAL));
    };
    // About 2% are lost already, but a minute has not passed, so both rates and the round trip
    // time keep their old values.
    EXPECT_THAT(report(50, 1100, 30s), testing::Pair(0, 0));
    EXPECT_EQ(user_.get(TP_OPT_CURRENT_RTT), 50);
    // Now 2100 of 100032 bytes are missing, which is 2.1% and is cut to 2.
    EXPECT_THAT(report(50, 1000, 31s), testing::Pair(2, 2));
    EXPECT_NEAR(user_.get(TP_OPT_CURRENT_RTT), 500, 4);
    // In total 5200 of 130046 bytes are lost, just under 4%, hence 3. The interval alone would
    // give 10%, but takes the total's value.
    EXPECT_THAT(report(30, 3100, 61s), testing::Pair(3, 3)); // too few bytes to tell by themselves
    // The total is 10300 of 180060, so 5; the last interval lost 5100 of 50014, so 10.
    EXPECT_THAT(report(50, 5100, 61s), testing::Pair(5, 10));
}

TEST_F(UdpTPTest, SplitsAndJoinsLargeReliableMessages) {
    connect();
    // Two full pieces of 1360 and a rest of 280 make 3000 bytes. The first piece goes as 09 with
    // that total, b80b0000, and the others as ordinary reliable messages with the next numbers.
    const std::string a(1360, 'a'), b(1360, 'b'), c(280, 'c');
    user_.sendReliably("first");
    user_.sendReliably(a + b + c);
    EXPECT_EQ(receive(), reliable(0, "first"));
    EXPECT_EQ(receive(), "09 01000000 5005 b80b0000"_hex + a);
    EXPECT_EQ(receive(), reliable(2, b));
    EXPECT_EQ(receive(), reliable(3, c));

    user_.set<uint16_t>(TP_OPT_MAX_PACK_SIZE, 2000); // more than a datagram may have
    const std::string largest(1450, 'l');
    // Brings no datagram and uses up no sequence number: the next one received is number 4, from
    // the reliable call below.
    user_.send(largest); // too long to go plainly
    user_.sendReliably(largest);
    // One byte above the 1450 that fit, so it is split into 1450 and 1, with 1451 (ab05) as the
    // total.
    user_.sendReliably(largest + "!");
    user_.sendReliably("");
    EXPECT_EQ(receive(), reliable(4, largest));
    EXPECT_EQ(receive(), "09 05000000 aa05 ab050000"_hex + largest);
    EXPECT_EQ(receive(), reliable(6, "!"));
    EXPECT_EQ(receive(), reliable(7, ""));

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
    // The repeated 2 must neither be delivered twice nor appear in the request below, which names
    // the gaps 1 and 3.
    peer_.send(reliable(2, "2"));
    peer_.send(reliable(4, "4"));
    settle();
    pass(400ms);
    EXPECT_EQ(receive(), "0a 00 02 01000000 03000000"_hex);

    peer_.send(reliable(3, "3"));
    peer_.send(reliable(1, "1"));
    EXPECT_TRUE(hasReceived(5));
    EXPECT_THAT(user_.received, ElementsAre("0", "1", "2", "3", "4"));

    pass(400ms);
    EXPECT_EQ(receive(), "0b 00 05000000 01"_hex); // acknowledges all below 5
    // No time passes here: 8192 bytes are enough to bring the acknowledgement without the wait.
    peer_.send(reliable(5, std::string(8192, 'x')));
    EXPECT_EQ(receive(), "0b 00 06000000 01"_hex); // and much data at once
}

TEST_F(UdpTPTest, SendsReliableMessagesAgainUntilTheyArrive) {
    connect();
    const auto held = [this] {
        settle();
        return user_.get(TP_OPT_TRANSPORT_SNDBUF);
    };
    for (const char* text : {"0", "1", "2", "3"}) {
        user_.sendReliably(text);
        receive();
    }
    // One byte of text and seven of header make 8 bytes a message, held until they are
    // acknowledged.
    EXPECT_EQ(held(), 4 * 8);

    peer_.send("0b 00 00000000 01"_hex); // nothing has arrived
    EXPECT_EQ(held(), 4 * 8);
    // Asking for 1 also tells that 0 has arrived, so three stay held. Number 2 is kept although it
    // was not asked for, since it lies above the first gap.
    peer_.send("0a 00 02 01000000 03000000"_hex);
    EXPECT_EQ(receive(), reliable(1, "1"));
    EXPECT_EQ(receive(), reliable(3, "3"));
    EXPECT_EQ(held(), 3 * 8);
    // The last byte makes the difference: 01 just acknowledges what lies below the number, 00 also
    // wants the rest sent again.
    peer_.send("0b 00 02000000 00"_hex); // everything after it again
    EXPECT_EQ(receive(), reliable(2, "2"));
    EXPECT_EQ(receive(), reliable(3, "3"));

    pass(2s); // nothing heard
    EXPECT_EQ(receive(), reliable(2, "2"));
    EXPECT_EQ(receive(), reliable(3, "3"));
    peer_.send("0b 00 04000000 01"_hex);
    EXPECT_EQ(held(), 0);
}

TEST_F(UdpTPTest, BringsEverythingInOrderOverABadPath) {
    LossyRelay path({.dropped = 10, .repeated = 5, .delayed = 5});
    TPUser users[2];
    for (int end : {0, 1}) users[end].connect(CONNECTION_TP_UDP, path.address(end));
    ASSERT_TRUE(beatUntil([&] { return path.turn(), users[0].transport && users[1].transport; }));

    std::vector<std::string> messages;
    // The lengths run from 1 to 4580 bytes, so both whole and split messages cross the path.
    for (int i = 0; i < 200; ++i) messages.push_back(std::to_string(i) + std::string(i * 23, 'x'));
    size_t sent[2] = {};
    EXPECT_TRUE(beatUntil([&] {
        path.turn();
        pass(200ms);
        // Both ends send until they are refused. A refused message keeps its index and is tried
        // again on the next beat, so nothing is skipped or doubled.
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
    // 262144 / 1360 gives 192 whole messages that must be accepted.
    for (uint32_t i = 0; i < 262144 / text.size(); ++i) {
        ASSERT_EQ(user_.sendReliably(text), RESULT_OK);
        ASSERT_EQ(receive(), reliable(i, text));
    }
    // The first that is refused waits in between.
    EXPECT_TRUE(beatUntil([&] { return user_.sendReliably(text) == RESULT_NO_ROOM; }));

    // Acknowledges up to a number far above those sent, which frees the whole room; the user must
    // then be told that it can send again.
    peer_.send("0b 00 ffffff00 01"_hex);
    EXPECT_TRUE(beatUntil([this] { return user_.sendCalls > 0; }));
    EXPECT_EQ(user_.sendReliably("again"), RESULT_OK);
}

TEST_F(UdpTPTest, GivesUpOnDataThatIsNeverSentAgain) {
    connect();
    peer_.send(reliable(2, "2"));
    settle();
    pass(400ms);
    EXPECT_EQ(receive(), "0a 00 02 00000000 01000000"_hex);
    pass(60s);
    // Hearing from the peer restarts the wait for silence, which would otherwise end the
    // connection with RESULT_CONNECT_FAILED. The wait for the missing data runs on, and 121 s in
    // all are too long.
    settle(); // not silent, but without the data
    EXPECT_THAT(told(user_.ends), IsEmpty());
    pass(61s);
    EXPECT_THAT(awaited(user_.ends), ElementsAre(RESULT_DATA_LOST));
}

TEST_F(UdpTPTest, DeliversChannelDataAtOnceUnlessToldToOrderIt) {
    connect();
    // Delivery follows arrival, not number, and the second 1 is dropped. Of the gaps, 3 is still
    // open when 5 comes, so it alone is asked for.
    for (uint32_t number : {0, 2, 1, 1, 4}) peer_.send(onChannel(number, std::to_string(number)));
    EXPECT_TRUE(hasReceived(4));
    EXPECT_THAT(user_.received, ElementsAre("0", "2", "1", "4"));
    EXPECT_EQ(receive(), "0b 01 00000000 01"_hex);

    pass(400ms);
    peer_.send(onChannel(5, "5"));
    EXPECT_EQ(receive(), "0a 01 01 03000000"_hex);
}

TEST_F(UdpTPTest, SkipsGapsInOrderedChannelDataAfterAWhile) {
    connect();
    user_.set<uint16_t>(TP_OPT_CHANNEL_MAX_WAIT, 750);
    user_.set<uint8_t>(TP_OPT_CHANNEL_ORDERED, 1);

    // 0, 1 and 2 can go at once. 4 waits for one missing packet and 7 for two, 5 and 6, so 7 is
    // held longer and follows once 800 ms are over.
    for (uint32_t number : {0, 2, 1, 4, 7}) peer_.send(onChannel(number, std::to_string(number)));
    settle();
    EXPECT_TRUE(hasReceived(3));
    pass(400ms); // long enough for one lost packet, not for two
    settle();
    EXPECT_TRUE(hasReceived(4));
    EXPECT_THAT(user_.received, ElementsAre("0", "1", "2", "4"));
    pass(400ms);
    EXPECT_TRUE(hasReceived(5));
    EXPECT_EQ(user_.received.back(), "7");
}

// Falling numbers keep the first in line young for ever.
TEST_F(UdpTPTest, HoldsOnlySoMuchChannelDataBack) {
    connect();
    user_.set<uint8_t>(TP_OPT_CHANNEL_ORDERED, 1);
    // 150 messages of 60000 bytes make 9 MB. With no time passing, the amount held is what must
    // force a delivery.
    for (uint32_t number = 1000; number > 850; --number) {
        peer_.send(onChannel(number, std::string(60000, 'x')));
        pass(0s);
    }
    EXPECT_TRUE(hasReceived(1));
}

TEST_F(UdpTPTest, KeepsTheLatestChannelDataForThoseWhoMissIt) {
    connect();
    // The numbers 0 to 513 go round 512 places, so 512 and 513 overwrite 0 and 1, while 2 is the
    // oldest that can be sent again.
    for (int i = 0; i < 514; ++i) {
        sendOnChannel("x" + std::to_string(i), 1);
        ASSERT_EQ(receive(), onChannel(i, "x" + std::to_string(i)));
    }
    peer_.send("0a 01 02 01000000 02000000"_hex);
    EXPECT_EQ(receive(), onChannel(2, "x2")); // the place of 1 was taken by 513

    // One byte more than a piece may have. The call still reports RESULT_OK, and the next datagram
    // is already the one from channel 2, whose numbers start at 0 on their own.
    sendOnChannel(std::string(1361, 'x'), 1); // never sent
    sendOnChannel("y", 2);
    EXPECT_EQ(receive(), "0e 00000000 0100 02"_hex + "y");
}

} // namespace
