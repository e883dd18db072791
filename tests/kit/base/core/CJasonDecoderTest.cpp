/*
 * Checks CJasonDecoder, which splits a reply into text without building a tree. Parse fills values
 * with the pairs of an object, or elements with the objects of an array; GetUInt32 then reads a
 * number from the stored text.
 */
#include "kit/base/core/CJasonDecoder.h"

#include <gmock/gmock.h>

#include "kit/base/core/ResultCodes.h"

using Pairs = std::map<std::string, std::string>;

TEST(CJasonDecoder, ReadsTheWebServicesReplies) {
    // Nested objects and arrays are kept as raw text that stops before their closing bracket, so
    // [1,2] is stored as "[1,2". An empty key is allowed.
    const struct {
        const char* reply;
        Pairs pairs;
    } cases[] = {
        {R"({"balance":1250})", {{"balance", "1250"}}},
        {R"({"code": 0,"msg":"ok"})", {{"code", "0"}, {"msg", "ok"}}},
        {R"({"code":0,"data":{"amount":"5"}})", {{"code", "0"}, {"data", R"({"amount":"5")"}}},
        {R"({"list":[1,2],"n":3})", {{"list", "[1,2"}, {"n", "3"}}},
        {R"({"a":"a\/b","b":"x\ny","c":"\\"})", {{"a", "a/b"}, {"b", "x\ny"}, {"c", "\\"}}},
        {R"({"":"1","a":"2"})", {{"", "1"}, {"a", "2"}}},
    };
    for (const auto& c : cases) {
        CJasonDecoder decoder;
        EXPECT_EQ(decoder.Parse(c.reply), RESULT_OK);
        EXPECT_EQ(decoder.values(), c.pairs) << c.reply;
    }
}

TEST(CJasonDecoder, SplitsAnArrayIntoItsObjects) {
    CJasonDecoder decoder;
    EXPECT_EQ(decoder.Parse(R"(   [{"a":1},{"b":2}])"), RESULT_OK);
    EXPECT_THAT(decoder.elements(), testing::ElementsAre(R"({"a":1})", R"({"b":2})"));
    EXPECT_TRUE(decoder.values().empty());
}

TEST(CJasonDecoder, ReadsNumbersAndLeavesAbsentOnesAlone) {
    CJasonDecoder decoder;
    EXPECT_EQ(decoder.Parse(R"({"amount":"5","word":"five","last":-1})"), RESULT_OK);
    // Starting at 7 tells a value that was left alone from one set to 0. Text that isn't a number
    // gives 0, and -1 wraps to the largest value.
    uint32_t amount = 7, word = 7, last = 7, absent = 7;
    decoder.GetUInt32("amount", amount);
    decoder.GetUInt32("word", word);
    decoder.GetUInt32("last", last);
    decoder.GetUInt32("absent", absent);
    EXPECT_THAT((std::vector{amount, word, last, absent}),
                testing::ElementsAre(5u, 0u, 0xffffffffu, 7u));
}

TEST(CJasonDecoder, SurvivesRepliesThatWereCut) {
    const std::string reply = R"( {"a": "x\"y","b":[1,2],"c":{"d":{"e":1}},"f": 12})";
    // Parse reports success for each cut, from the empty text to the whole reply, so RESULT_OK
    // doesn't prove that a reply was complete.
    for (size_t length = 0; length <= reply.size(); ++length) {
        CJasonDecoder decoder;
        EXPECT_EQ(decoder.Parse(std::string_view(reply).substr(0, length)), RESULT_OK);
        EXPECT_LE(decoder.values().size(), 5u);
    }
    // Unicode escapes and a lone backslash at the end stay as they are.
    EXPECT_EQ(CJasonDecoder::UnescapeValue("a\\u0041\\"), "a\\u0041\\");
}
