/*
 * Checks the binary message format: little-endian numbers, and texts and lists behind their
 * length. A type names its members in order in one fields() function, which serves both encoding
 * into a CDataPackage and decoding from it, so the two can't drift apart. Above that, a Family
 * joins a header with its member types, and its Pdu picks the member by the type number, holds it
 * and dispatches it to a handler.
 */
#include "kit/base/core/WireMessage.h"

#include "support/kit/WireSamples.h"

namespace {

enum class Action : uint8_t { Add, Remove };

struct Item {
    uint16_t type = 0;
    std::string text;
    bool operator==(const Item&) const = default;

    static void fields(auto& m, auto&& io) { io(m.type, m.text); }
};

struct Message {
    int32_t number = 0;
    Action action = Action::Add;
    uint64_t user = 0;
    std::vector<Item> items;
    bool operator==(const Message&) const = default;

    static void fields(auto& m, auto&& io) {
        io(m.number, m.action);
        // user is on the wire for Remove alone; action must stand before it, since decoding tests
        // the value just read.
        if (m.action == Action::Remove) io(m.user);
        io(counted<uint16_t>(m.items));
    }
};

const Message message{258, Action::Remove, 1, {{3, "abc"}, {4, ""}}};
// 258 is 0x0102 and so starts with 2, 1. The sizes are 4 + 1 + 8 + 2 up to the list's count and 7
// + 4 for the items, 26 together; the length is given because the literal holds zero bytes.
const std::string_view bytes(
    "\2\1\0\0"
    "\1"
    "\1\0\0\0\0\0\0\0"
    "\2\0"
    "\3\0\3\0abc"
    "\4\0\0\0",
    26);

TEST(WireMessage, HasLittleEndianNumbersAndTextsWithTheirLength) {
    CDataPackage package;
    EXPECT_EQ(encodeMessage(message, package), RESULT_OK);
    EXPECT_EQ(package.FlattenPackage(), bytes);

    package.Append(CDataPackage::Copy("payload"));
    Message decoded;
    EXPECT_EQ(decodeMessage(decoded, package), RESULT_OK);
    EXPECT_EQ(decoded, message);
    EXPECT_EQ(package.FlattenPackage(), "payload");
}

TEST(WireMessage, FailsWhereverItIsCut) {
    for (size_t length = 0; length < bytes.size(); ++length) {
        CDataPackage package = CDataPackage::Copy(bytes.substr(0, length));
        Message decoded;
        EXPECT_EQ(decodeMessage(decoded, package), RESULT_NO_ROOM) << length;
    }
}

TEST(WireMessage, RefusesTextsAndListsThatAreTooLong) {
    // The longest text accepted has 0x7ffe bytes, and 0x10000 items don't fit a 16-bit count.
    const struct {
        Message message;
        int result;
    } cases[] = {
        {{0, Action::Add, 0, {{0, std::string(0x7ffe, 'x')}}}, RESULT_OK},
        {{0, Action::Add, 0, {{0, std::string(0x7fff, 'x')}}}, RESULT_UNEXPECTED},
        {{0, Action::Add, 0, std::vector<Item>(0x10000)}, RESULT_UNEXPECTED},
    };
    for (const auto& [message, result] : cases) {
        CDataPackage package;
        EXPECT_EQ(encodeMessage(message, package), result);
    }

    // Type 0, then the length 0x7fff with its bytes present: the text is refused for its size, not
    // for missing data, and the item keeps the one it had.
    CDataPackage package =
        CDataPackage::Copy(std::string("\0\0\xff\x7f", 4) + std::string(0x7fff, 'x'));
    Item item{0, "before"};
    EXPECT_EQ(decodeMessage(item, package), RESULT_UNEXPECTED);
    EXPECT_EQ(item.text, "before");
}

static_assert(std::invocable<WireIo&, uint32_t&>);
static_assert(!std::invocable<WireIo&, uint32_t>, "a temporary would be read into nothing");
static_assert(!std::invocable<WireIo&, const uint32_t&>);

struct Forms {
    static constexpr uint16_t type = 1;
    bool set = false;
    uint32_t channel = 0;
    std::string longText{};
    std::vector<uint16_t> numbers{};
    std::optional<Item> item{};
    std::string rest{};

    static void fields(auto& m, auto&& io) {
        // Forms change the width on the wire: channel 0x107 keeps just its low byte 07, while set
        // takes four bytes for a bool.
        io(as<uint32_t>(m.set), as<uint8_t>(m.channel), counted<uint32_t>(m.longText),
           counted<int8_t>(m.numbers), flagged<uint16_t>(m.item), tail(m.rest));
    }
};

struct Payload {
    static constexpr uint16_t types[] = {2, 4};
    static constexpr int failure = RESULT_WRONG_STATE;
    uint16_t type = 2;
    float scale = 0;
    CDataPackage data{};

    static void fields(auto& m, auto&& io) { io(m.scale, tail(m.data)); }
};

struct Family {
    using Header = WireHeader<uint8_t>;
    using Members = WireMembers<Forms, Payload>;
    static constexpr WireRules rules{.factory = "Pdu::DecodePdu"};
};
using Pdu = WirePdu<Family>;

TEST(WireMessage, HasFormsForOtherWidthsLongTextsOptionalRecordsAndTails) {
    const std::string wire =
        bytesOf("01  01 00 00 00  07  02 00 00 00 'ab'  01 09 00  01 00 03 00 01 00 'c'  'rest'");
    EXPECT_EQ(encoded<Pdu>(Forms{true, 0x107, "ab", {9}, Item{3, "c"}, "rest"}), wire);

    // The flag 00 01 00 00 is 256 and must count as true, so it can't be cut to a byte. The count
    // FF is -1 as int8_t and gives an empty list.
    const Pdu pdu = decoded<Pdu>(bytesOf("01  00 01 00 00  07  00 00 00 00  FF  00 00"));
    ASSERT_TRUE(pdu.As<Forms>());
    EXPECT_TRUE(pdu.As<Forms>()->set);
    EXPECT_EQ(pdu.GetChannelId(), 7u);
    EXPECT_THAT(pdu.As<Forms>()->numbers, testing::IsEmpty());
    EXPECT_FALSE(pdu.As<Forms>()->item);

    const std::string text(100'000, 'x');
    EXPECT_EQ(decoded<Pdu>(encoded<Pdu>(Forms{.longText = text})).As<Forms>()->longText, text);
    expectSoundFamily<Family>();
}

TEST(WireFamily, FailsWithTheCodeOfTheFamilyOrOfTheMember) {
    // Without a type, or with an unknown one, the result is RESULT_NOT_FOUND; a broken Forms gives
    // the general RESULT_FAILURE, a short Payload its own failure code.
    const std::pair<const char*, int> cases[] = {
        {"", RESULT_NOT_FOUND},
        {"03 00 00 00 00", RESULT_NOT_FOUND},
        {"01  00 00 00 00  00  FF FF FF FF 'a length that lies'", RESULT_FAILURE},
        {"04 00", RESULT_WRONG_STATE},
    };
    for (const auto& [spelling, result] : cases) {
        CDataPackage package = CDataPackage::Copy(bytesOf(spelling));
        // The Pdu starts with a member, to show that a failed decode empties it.
        Pdu pdu(Forms{});
        EXPECT_EQ(Pdu::DecodePdu(package, pdu), result) << spelling;
        EXPECT_FALSE(pdu);
    }
    CDataPackage package;
    EXPECT_EQ(Pdu::Encode(Forms{.numbers = std::vector<uint16_t>(128)}, package), RESULT_FAILURE);
}

TEST(WireFamily, HandsAMessageToTheHandlerThatTakesIt) {
    struct Receiver {
        std::string heard;
        void HandleForms(const Forms&) { heard += "forms "; }
        void HandlePayload(const Payload& payload) { heard += payload.data.FlattenPackage(); }
    } receiver;
    const Pdu pdu = decoded<Pdu>(bytesOf("04 00 00 00 3F 'data'")); // it outlives the bytes

    // Without a handler for Payload nothing is called and the result is false.
    EXPECT_FALSE(pdu.Dispatch(&receiver, &Receiver::HandleForms));
    EXPECT_TRUE(pdu.Dispatch(&receiver, &Receiver::HandleForms, &Receiver::HandlePayload));
    EXPECT_EQ(receiver.heard, "data");

    float scale = 0;
    EXPECT_TRUE(pdu.Dispatch([](const Forms&) { ADD_FAILURE(); },
                             [&](const Payload& payload) { scale = payload.scale; }));
    EXPECT_EQ(scale, 0.5f);
    EXPECT_FALSE(Pdu().Dispatch(&receiver, &Receiver::HandleForms, &Receiver::HandlePayload));
}

} // namespace
