#include "kit/base/core/WireMessage.h"

#include <gmock/gmock.h>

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
        if (m.action == Action::Remove) io(m.user);
        io(counted<uint16_t>(m.items));
    }
};

const Message message{258, Action::Remove, 1, {{3, "abc"}, {4, ""}}};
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

    CDataPackage package =
        CDataPackage::Copy(std::string("\0\0\xff\x7f", 4) + std::string(0x7fff, 'x'));
    Item item{0, "before"};
    EXPECT_EQ(decodeMessage(item, package), RESULT_UNEXPECTED);
    EXPECT_EQ(item.text, "before");
}

} // namespace
