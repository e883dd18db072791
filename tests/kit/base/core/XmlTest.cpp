/*
 * Checks that XML built with the xml helpers reads back unchanged, and that the parser refuses
 * broken or excessive input. The first test prints a document and parses it again; the second
 * feeds raw text and asks just whether a root comes back.
 */
#include "kit/base/core/Xml.h"

#include <gtest/gtest.h>

namespace {

std::string repeated(std::string_view piece, int times) {
    std::string text;
    while (times-- > 0) text += piece;
    return text;
}

TEST(Xml, ReadsWhatItPrints) {
    TiXmlDocument document;
    xml::addDeclaration(document);
    auto& ems = xml::add(document, "ems", {{"sender", "<考研>"}, {"id", UINT64_MAX}});
    xml::addCData(xml::add(ems, "rich"), "a]]></rich>&#");
    xml::addText(xml::add(ems, "plain"), "1 < 2");

    const std::string printed = xml::print(document);
    EXPECT_TRUE(printed.starts_with("<?xml version=\"1.0\" encoding=\"utf-8\" ?>\n<ems "));
    // A zero byte after the document must not make it fail.
    const auto root = xml::parse(printed + '\0');
    EXPECT_EQ(xml::attribute(root.get(), "sender"), "<考研>");
    EXPECT_EQ(xml::number<uint64_t>(root.get(), "id"), UINT64_MAX);
    EXPECT_EQ(xml::number(root.get(), "sender", 7), 7);
    EXPECT_EQ(xml::childText(root.get(), "rich"), "a]]></rich>&#");
    EXPECT_EQ(xml::childText(root.get(), "plain"), "1 < 2");
    EXPECT_EQ(xml::children(root.get()).size(), 2u);
    // A missing child can be searched further: the chain ends in an empty text.
    EXPECT_EQ(xml::text(xml::child(xml::child(root.get(), "none"), "below")), "");
}

TEST(Xml, RefusesBrokenTextCrowdedElementsAndDepthHoweverItIsHidden) {
    EXPECT_TRUE(xml::parse(repeated("<a>", 64) + repeated("</a>", 64)));
    EXPECT_FALSE(xml::parse(repeated("<a>", 65) + repeated("</a>", 65)));
    std::string attributes;
    for (int i = 0; i < 256; ++i) attributes += " a" + std::to_string(i) + "='='";
    EXPECT_TRUE(xml::parse("<a" + attributes + "/>"));
    EXPECT_FALSE(xml::parse("<a" + attributes + " b=''/>"));
    for (const char* broken : {"", "<", "text", "<a>", "<a></b>", "<a b='>"})
        EXPECT_FALSE(xml::parse(broken)) << broken;
    // Several pieces show a closing mark inside a quoted value, a comment or a CDATA section,
    // where it closes nothing, so the levels pile up far beyond 64.
    for (const char* level : {"<a>", "<a b='/>'>", "<a><!--</a>-->", "<a><![CDATA[</a>]]>",
                              "<a>\xe4</a>", "<a>&#x</a>x41;", "<a><?xml version='></a>'?>"})
        EXPECT_FALSE(xml::parse("<r>" + repeated(level, 100000) + "</r>")) << level;
}

} // namespace
