/*
 * Checks CRTPPacket as a view of a caller's buffer, where it finds the payload and writes header
 * fields in place, and as an owner of a copy, which can grow by an extension word. The expected
 * bytes are written out, so they pin the layout on the wire.
 */
#include "kit/base/codec/CRTPPacket.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(RtpPacket, FindsThePayloadBehindItsHeader) {
    const struct {
        const char* what;
        uint8_t first;      // version, extension, count of sources
        uint32_t extension; // the word behind the sources
        int length, header, payload;
    } cases[] = {
        {"fixed header", 0x80, 0, 172, 12, 160},
        {"two sources and the kit's own word", 0x92, 0x00010009, 40, 24, 16},
        {"two sources and two words as the RFC counts them", 0x92, 0x00000002, 40, 32, 8},
        {"cut in the fixed header", 0x80, 0, 8, 8, 0},
        {"cut in the sources", 0x8F, 0, 30, 30, 0},
        {"cut before the extension", 0x90, 0, 12, 12, 0},
        {"extension longer than the packet", 0x90, 0x00000100, 40, 40, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // 200 bytes leave room to write the word behind as many as 15 sources, at offset 72,
        // before the packet is cut.
        std::vector<uint8_t> bytes(200);
        bytes[0] = c.first;
        const size_t behindSources = 12 + 4 * (c.first & 0x0F);
        for (size_t i = 0; i < 4; ++i)
            bytes[behindSources + i] = static_cast<uint8_t>(c.extension >> (24 - 8 * i));
        bytes.resize(static_cast<size_t>(c.length));
        // Giving up the spare capacity lets a memory checker notice reads behind the packet.
        bytes.shrink_to_fit();

        const CRTPPacket packet(bytes.data(), c.length);
        EXPECT_EQ(packet.GetHeaderLength(), c.header);
        EXPECT_EQ(packet.GetPayload(), bytes.data() + c.header);
        EXPECT_EQ(packet.GetPayloadLength(), c.payload);
    }
}

TEST(RtpPacket, StampsItsFieldsInNetworkOrder) {
    std::vector<uint8_t> bytes(12);
    CRTPPacket packet(bytes.data(), 12);
    packet.SetVersion(2);
    packet.SetMarker(true);
    packet.SetPayloadType(97);
    packet.SetSequence(0x1234);
    packet.SetTimestamp(640);
    packet.SetSSRC(0xA1B2C3D4);

    EXPECT_THAT(bytes, ElementsAre(0x80, 0xE1, 0x12, 0x34, 0, 0, 2, 0x80, 0xA1, 0xB2, 0xC3, 0xD4));
    EXPECT_EQ(packet.GetPayloadType(), 97);
    EXPECT_EQ(packet.GetSequence(), 0x1234);
    EXPECT_EQ(packet.GetTimestamp(), 640u);
    EXPECT_EQ(packet.GetSSRC(), 0xA1B2C3D4);

    // Neither setter may disturb its neighbours in the same byte: the payload type stays 97.
    packet.SetMarker(false);
    packet.SetVersion(3);
    EXPECT_EQ(bytes[0], 0xC0);
    EXPECT_EQ(bytes[1], 97);
}

TEST(RtpPacket, GetsOneExtensionWordBeforeItsPayload) {
    const std::vector<uint8_t> original{0x80, 97, 0, 1, 0, 0, 0, 0, 0, 0, 0, 7, 'a', 'b', 'c'};
    CRTPPacket packet(original); // a copy, which leaves the original alone
    packet.InsertExtensionWord(0x00030009);
    // The second word is dropped, since the packet already has an extension.
    packet.InsertExtensionWord(0xFFFFFFFF);

    EXPECT_THAT(std::vector(packet.GetData(), packet.GetData() + packet.GetLength()),
                ElementsAre(0x90, 97, 0, 1, 0, 0, 0, 0, 0, 0, 0, 7, 0, 3, 0, 9, 'a', 'b', 'c'));
    EXPECT_EQ(packet.GetPayloadLength(), 3);
    EXPECT_EQ(original[0], 0x80);
}
