/*
 * Checks the text helpers for hashing, encoding, escaping and searching, together with setup
 * files, path joining and folder removal. The XML walk hands the same position to each call, which
 * continues where the last one ended. Tests on files get a fresh temporary folder from FolderTest,
 * whose destructor removes it with its content.
 */
#include "kit/base/core/TextUtil.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "kit/base/core/ResultCodes.h"
#include "kit/base/core/SetupConfig.h"
#include "kit/base/files/DirectoryTree.h"
#include "kit/base/files/SafePath.h"

namespace {

using namespace std::string_literals;

TEST(TextUtil, DigestsAndEncodes) {
    EXPECT_EQ(MD5Hex("abc"), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(Base64Encode("user:pa?>"), "dXNlcjpwYT8+");
    EXPECT_EQ(Base64Encode("ab"), "YWI=");
    EXPECT_EQ(UrlEncode("a b*~\xe4"), "a+b*%7E%E4");
    EXPECT_EQ(FindLastNoCase("One one ONE two", "oNe"), 8u);
    EXPECT_EQ(FindLastNoCase("one", "ones"), std::string::npos);
}

TEST(TextUtil, MakesTextsFitWhereTheyGo) {
    // Blanks are skipped, and "YWI=" gives "ab" although it follows full groups; the unpadded
    // "YWI" at the end adds nothing.
    EXPECT_EQ(Base64Decode(" \tdXNlcjpwYT8+YWI=YWI"), "user:pa?>ab");
    EXPECT_EQ(percentEncode("a b&~/\xe4", "/"), "a%20b%26~/%E4");
    // The characters take 1, 3 and 3 bytes: a cut at 6 would split the last one, so it falls back
    // to 4.
    EXPECT_EQ(cutUtf8("a考研", 6), "a考");
    EXPECT_EQ(cutUtf8("a考研", 4), "a考");
    EXPECT_EQ(xmlEscape("<a b='&\">"), "&lt;a b=&apos;&amp;&quot;&gt;");
    EXPECT_EQ(xmlCData("a]]>b"), "<![CDATA[a]]]]><![CDATA[>b]]>");
}

TEST(SafePath, KeepsANameFromOutsideBelowItsFolder) {
    EXPECT_EQ(safeJoin("/data", "a/..b"), "/data/a/..b");
    // The s suffix keeps what stands behind the zero byte; a plain literal would end at "a".
    for (const std::string& name : {""s, "/a"s, ".."s, "a/../.."s, "../a"s, "a\0b"s})
        EXPECT_FALSE(safeJoin("/data", name)) << name;
}

TEST(TextUtil, WalksTheElementsOfAnXmlAnswer) {
    const std::string xml = R"(<list><a>1</a><a>2</a><a ip="x"/><a k='v'>3</a><a>cut)";
    const struct {
        bool whole;
        const char* text;
    } elements[] = {
        {false, "1"}, {true, "<a>2</a>"}, {false, R"(<a ip="x"/>)"}, {true, "<a k='v'>3</a>"}};
    size_t position = 0;
    std::string text;
    for (const auto& element : elements) {
        EXPECT_EQ(GetXmlElementText(xml, position, "a", text, element.whole), RESULT_OK);
        EXPECT_EQ(text, element.text);
    }
    // The last element has no end tag and isn't returned; a position beyond the text fails as
    // well.
    EXPECT_EQ(GetXmlElementText(xml, position, "a", text, true), RESULT_FAILURE);
    position = xml.size() + 1;
    EXPECT_EQ(GetXmlElementText(xml, position, "a", text, true), RESULT_FAILURE);
}

TEST(TextUtil, FindsAttributesBehindABlank) {
    const std::string xml = R"(<svr myip="no" ip ="10.0.0.1" port='80' id="2")";
    std::string value;
    EXPECT_EQ(GetXmlValue(xml, "ip", value), RESULT_OK);
    EXPECT_EQ(value, "10.0.0.1");
    EXPECT_EQ(GetXmlValue(xml, "port", value), RESULT_OK);
    EXPECT_EQ(value, "80");
    // Names must match in full: "yip" is the end of myip, "i" the start of ip, and "svr" the
    // element itself.
    for (const char* name : {"", "svr", "yip", "i"})
        EXPECT_EQ(GetXmlValue(xml, name, value), RESULT_NOT_FOUND) << name;
    EXPECT_EQ(GetXmlValue(R"(<a ip="10)", "ip", value), RESULT_NOT_FOUND);
}

class FolderTest : public testing::Test {
protected:
    FolderTest() {
        std::string name = std::filesystem::temp_directory_path() / "kit-XXXXXX";
        folder = mkdtemp(name.data());
    }
    ~FolderTest() override { std::filesystem::remove_all(folder); }
    std::filesystem::path folder;
};

TEST_F(FolderTest, SettingsComeFromTheirSection) {
    setenv("HOME", folder.c_str(), 1);
    create_directory(folder / "conf");
    // The value must come from [LOG], whatever its case, and not from the lines above, as a
    // commented header opens no section. Quotes, blanks, the semicolon and the CR go. A second
    // [log] isn't searched, so late keeps its default.
    std::ofstream(folder / "conf/setup.cfg") << "key = outside\n"
                                                "[Other]\nkey=other\n"
                                                "# [log]\n"
                                                "[LOG]\r\n  Key = ' abc ' ;\r\nempty=\n"
                                                "[log]\nlate=1\n";
    EXPECT_EQ(SetupConfigGet("log", "key", "default"), "abc");
    EXPECT_EQ(SetupConfigGet("log", "empty", "default"), "");
    EXPECT_EQ(SetupConfigGet("log", "late", "default"), "default");
}

TEST_F(FolderTest, RemovingATreeLeavesWhatItsLinksPointTo) {
    create_directories(folder / "tree/branch/twig");
    create_directory(folder / "kept");
    std::ofstream(folder / "kept/file") << "kept";
    create_directory_symlink(folder / "kept", folder / "tree/branch/link");

    // A slash behind a link makes the system follow it to its target, so this spelling is tried
    // too.
    for (const char* link : {"tree/branch/link", "tree/branch/link/"})
        EXPECT_EQ(RemoveDirectoryTree(folder / link, false), RESULT_INVALID_ARGUMENT);
    EXPECT_EQ(RemoveDirectoryTree(folder / "tree", false), RESULT_OK);
    EXPECT_TRUE(is_empty(folder / "tree"));
    EXPECT_EQ(RemoveDirectoryTree(folder / "tree", true), RESULT_OK);
    EXPECT_FALSE(exists(folder / "tree"));
    EXPECT_TRUE(exists(folder / "kept/file"));
    EXPECT_EQ(RemoveDirectoryTree(folder / "tree", true), RESULT_INVALID_ARGUMENT);
}

} // namespace
