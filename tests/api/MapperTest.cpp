/*
 * Checks how JSON text becomes records and how records become dictionaries and are filled from
 * them. A record lists its members in a static fields(), which mapper::set, toDictionary and
 * fillParameters use to match names with members. The tests fix what happens to values of another
 * type, to absent and null ones, and to text that is damaged or no JSON at all.
 */
#include <gtest/gtest.h>

#include "api/client/Mapper.h"

namespace {

struct Part {
    QString name;
    static void fields(auto& m, auto&& field) { field(NAMED(name)); }
};

// Has a member for each kind of value. text and number start with values that no conversion gives
// by default, so a member left untouched can be told from one set to empty or 0.
struct Everything {
    QString text = "initial";
    int number = -1;
    qint64 big = 0;
    double real = 0;
    bool flag = false;
    std::optional<int> perhaps;
    std::optional<Part> part;
    QList<Part> parts;
    QStringList texts;
    QVariantList raw;
    QVariantMap dictionary;
    QString deep;
    int parsed = 0;

    static void fields(auto& m, auto&& field) {
        field(NAMED(text, number, big, real, flag, perhaps, part, parts, texts, raw, dictionary));
        // The dots lead through nested objects: c inside b inside a.
        field("a.b.c", m.deep);
    }
    // Runs after the members are set, so it can build on them: number 12 gives parsed 13.
    void mapped() { parsed = number + 1; }
};

// document ends with this function, so the record must own what it took from it.
Everything read(const QByteArray& json) {
    Everything record;
    const JsonDocument document(json);
    mapper::set(record, document.root());
    return record;
}

TEST(Mapper, TextsAndNumbersAreTakenInEitherForm) {
    // A text gives the number it starts with, so "5.9" is 5 as an int; one without a number leaves
    // the -1. 9007199254740993 is 2^53 + 1: too big for an int, rounded to ...992 as a double, but
    // kept digit by digit as a text.
    const struct {
        QByteArray value;
        QString text;
        int number;
        double real;
        bool flag;
    } cases[] = {
        {R"("12")", "12", 12, 12, true},
        {R"(" -7 Punkte")", " -7 Punkte", -7, -7, true},
        {R"("5.9")", "5.9", 5, 5.9, true},
        {R"("中\n")", "中\n", -1, 0, false},
        {R"("")", "", -1, 0, false},
        {R"("nan")", "nan", -1, 0, false},
        {"12", "12", 12, 12, true},
        {"0.1", "0.1", 0, 0.1, true},
        {"99.0", "99", 99, 99, true},
        {"0", "0", 0, 0, false},
        {"true", "1", 1, 1, true},
        {"9007199254740993", "9007199254740993", -1, 9007199254740992, true},
        {"1600000000.0", "1600000000", 1600000000, 1.6e9, true},
        {"0.0001", "0.0001", 0, 0.0001, true},
        {"18446744073709551615", "18446744073709551615", -1, 18446744073709551615., true},
        {"{}", "initial", -1, 0, false},
        {"[1]", "initial", -1, 0, false},
    };
    for (const auto& [value, text, number, real, flag] : cases) {
        // Puts the same value in place of each #, so all four members are read from it at once.
        auto json = QByteArray(R"({"text":#,"number":#,"real":#,"flag":#})").replace("#", value);
        const auto record = read(json);
        EXPECT_EQ(record.text, text) << value.toStdString();
        EXPECT_EQ(record.number, number) << value.toStdString();
        EXPECT_EQ(record.real, real) << value.toStdString();
        EXPECT_EQ(record.flag, flag) << value.toStdString();
        EXPECT_EQ(record.parsed, number + 1);
    }
    // Comes out exact only if the number doesn't pass through a double on its way.
    EXPECT_EQ(read(R"({"big": 9007199254740993})").big, 9007199254740993);
}

TEST(Mapper, AbsentNullAndEmptyStayApart) {
    EXPECT_EQ(read("{}").text, "initial");
    EXPECT_TRUE(read(R"({"text": null})").text.isNull());
    EXPECT_FALSE(read(R"({"text": ""})").text.isNull());
    EXPECT_EQ(read("{}").perhaps, std::nullopt);
    // Compares with an optional that holds 0, so an absent value would fail here.
    EXPECT_EQ(read(R"({"perhaps": "0"})").perhaps, 0);
    EXPECT_FALSE(read(R"({"part": "text"})").part);
    EXPECT_TRUE(read(R"({"part": {}})").part);
}

TEST(Mapper, ListsAndObjectsKeepWhatFits) {
    const auto record = read(R"({
        "parts": [{"name": "a"}, 5, null, {"name": 7, "other": {}}], "texts": ["x", 3, []],
        "raw": [1, "1", {"id": 2}], "dictionary": {"url": "u", "more": [null]},
        "a": {"b": {"c": "deep"}}})");
    // Of four entries, 5 and null are dropped because they are no objects. The unknown "other"
    // doesn't matter.
    ASSERT_EQ(record.parts.size(), 2);
    EXPECT_EQ(record.parts[1].name, "7");
    EXPECT_EQ(record.texts, QStringList({"x", "3"}));
    EXPECT_EQ(record.raw, (QVariantList{1, "1", QVariantMap{{"id", 2}}}));
    EXPECT_EQ(record.dictionary["url"], "u");
    EXPECT_EQ(record.deep, "deep");
    // A list where the path expects an object ends the path, and deep stays empty.
    EXPECT_EQ(read(R"({"parts": {"name": "a"}, "a": {"b": ["c"]}})").deep, QString());
}

TEST(Mapper, OfADoubledNameTheFirstCounts) {
    const auto record = read(R"({"text": "a", "text": "b", "dictionary": {"id": 1, "id": 2}})");
    EXPECT_EQ(record.text, "a");
    EXPECT_EQ(record.dictionary["id"], 1);
}

TEST(Mapper, AnOddValueIsRepairedAndTheRestKept) {
    // A half surrogate becomes U+FFFD, while a proper pair survives: in the second case the first
    // two halves are replaced one by one and the last two form the emoji. Numbers out of range
    // keep their spelling as text.
    const std::pair<QByteArray, QString> cases[] = {
        {R"("a\ud83d")", "a\uFFFD"},
        {R"("\ude00\ud83d\ud83d\ude00")", "\uFFFD\uFFFD😀"},
        {"\"a\tb\n\"", "a\tb\n"},
        {"\"好\xE4\"", "好\uFFFD"},
        {R"("\d \u12 \\ud83d \"")", R"(\d \u12 \ud83d ")"},
        {"18446744073709551616", "18446744073709551616"},
        {"-1e999", "-1e999"},
    };
    for (const auto& [odd, text] : cases) {
        // The list after the odd value shows that reading goes on at the right place.
        const JsonDocument answer(R"({"odd": )" + odd + R"(, "rest": [true, -1.5E2, 7, "课"]})");
        EXPECT_EQ(answer.root()["odd"].text(), text) << odd.toStdString();
        EXPECT_EQ(answer.root()["rest"].toVariant(), (QVariantList{true, -150.0, 7, "课"}));
    }
}

TEST(Mapper, WhatIsNoJsonIsMissing) {
    for (const QByteArray text :
         {"", "  ", "{", R"({"a": 1)", R"({"a" 1})", "{} {}", "\xff", "abc"})
        EXPECT_EQ(JsonDocument(text).root().kind(), Json::Kind::Missing) << text.toStdString();
    // Reading 100000 open brackets must end as Missing and not by running out of stack.
    const auto deep = QByteArray("[").repeated(100000);
    EXPECT_EQ(JsonDocument(deep).root().kind(), Json::Kind::Missing);
    EXPECT_EQ(JsonDocument("\xEF\xBB\xBF{}").root().kind(), Json::Kind::Object);
    EXPECT_EQ(JsonDocument("5").root().text(), "5");
}

struct Form {
    QString name;
    QString other = "kept";
    int count = 0;
    std::optional<int> rank;
    static void fields(auto& m, auto&& field) {
        field("id", m.name);
        field(NAMED(other, count, rank));
    }
};

TEST(Mapper, DictionariesFillRecordsAndComeFromThem) {
    Form form;
    // The null name and the unset rank are left out, while a count of 0 is kept.
    EXPECT_EQ(toDictionary(form), (QVariantMap{{"other", "kept"}, {"count", 0}}));

    fillParameters(form, {{"id", 1.6e9}, {"count", "3"}, {"rank", "1"}, {"unknown", 1}});
    EXPECT_EQ(toDictionary(form),
              (QVariantMap{{"id", "1600000000"}, {"other", "kept"}, {"count", 3}, {"rank", 1}}));

    // Null values clear the texts. "many" is no number, so count stays 3, and rank stays because
    // it isn't mentioned.
    fillParameters(form, {{"id", QString()}, {"other", QVariant()}, {"count", "many"}});
    EXPECT_EQ(toDictionary(form), (QVariantMap{{"count", 3}, {"rank", 1}}));
}

} // namespace
