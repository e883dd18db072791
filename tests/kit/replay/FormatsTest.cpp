#include <random>

#include "kit/replay/ReplayTest.h"
#include "kit/replay/codec/Adts.h"
#include "kit/replay/codec/IVmxAudioDecoder.h"
#include "kit/replay/local/CDFlvReaderImp.h"
#include "kit/replay/ts/TsSegment.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using namespace std::string_literals;

class Index : public ReplayTest {
protected:
    int init(const std::string& modules, const std::string& header = R"(duration="90" flv="a")") {
        return index.Init(write("record.xml", "<conf " + header + ">" + modules + "</conf>"), false,
                          true, true);
    }

    /// As "kind@start".
    std::string rest() {
        std::string items;
        while (const DataItem* item = index.GetNextDataItem())
            items += std::to_string(int(item->kind)) + "@" + std::to_string(item->start) + " ";
        return items;
    }

    CXmlReader index;
};

TEST_F(Index, SaysWhatIsWrongWithIt) {
    EXPECT_EQ(init("", R"(flv="a")"), RESULT_NOT_FOUND);
    EXPECT_EQ(init("", R"(duration="1")"), RESULT_FAILURE);
    const std::pair<std::string, int> cases[] = {
        {"<module></module>", RESULT_NOT_FOUND},
        {R"(<module name="chat">)", 0},
        {R"(<module name="chat"><chat>hi</chat></module>)", RESULT_FAILURE},
        {R"(<module name="new"><command timestamp="1"></command></module>)", RESULT_FAILURE},
        {R"(<module name="new"/><module name="vote"><command timestamp="1"></command></module>)",
         0},
        {R"(<module name="chat"><chat timestamp="1"><![CDATA[</module><chat>]]></chat></module>)",
         0}};
    for (const auto& [modules, result] : cases) EXPECT_EQ(init(modules), result) << modules;
}

TEST_F(Index, ASeekDeliversWhatIsInForce) {
    ASSERT_EQ(
        init(R"(<module name="as"><screen width="8" height="6" fps="1" timestamp="50" stop="70"/>
            <screen timestamp="1"/></module>
        <module name="photo"><photo file="p" width="1" height="1" starttime="55" stoptime="65"/></module>
        <module name="videoparam"><videoparam timestamp="20" width="2" height="2"/></module>
        <module name="layout"><layout timestamp="80"/></module>
        <module name="lottery"><lottery timestamp="80" cmd="1"/></module>
        <module name="browser"><url timestamp="85"><![CDATA[http://a]]></url></module>
        <module name="document"><document id="3" timestamp="0">
            <page id="1" content="a" starttimestamp="0" stoptimestamp="10"/>
            <page id="2" content="b" starttimestamp="10" stoptimestamp="30"/></document></module>)"),
        RESULT_OK);
    const std::string fromScreen = "6@50000 10@55000 7@69999 13@80000 11@80000 253@85000 ";
    EXPECT_EQ(rest(), "0@0 1@0 1@10000 12@20000 " + fromScreen);
    EXPECT_EQ(index.SetDataItemTimeStamp(9600)->id, 3u);
    EXPECT_EQ(rest(), "1@10000 12@20000 " + fromScreen);
    EXPECT_EQ(index.SetDataItemTimeStamp(60'000), nullptr);
    EXPECT_EQ(rest(), "12@20000 10@55000 " + fromScreen);
}

TEST_F(Index, KeepsAnyNumberOfItemsOfOneMomentInTheirOrder) {
    std::string items;
    for (int i = 0; i < 200'000; ++i)
        items += "<lottery cmd='" + std::to_string(i) + "' timestamp=\"1\"/>";
    ASSERT_EQ(init("<module name=\"lottery\">" + items + "</module>"), RESULT_OK);
    uint32_t next = 0;
    while (const DataItem* item = index.GetNextDataItem()) ASSERT_EQ(item->id, next++);
    EXPECT_EQ(next, 200'000u);
}

TEST_F(Index, JoinsThePiecesOfAStroke) {
    ASSERT_EQ(init(R"(<module name="annotation">
        <command timestamp="4" flag="end"><p>0</p></command>
        <command timestamp="5" flag="begin" id="9"><p>1</p></command>
        <command timestamp="6" flag="add"><p>2</p><p>3</p></command>
        <command timestamp="7" flag="end"><p>4</p></command></module>)"),
              RESULT_OK);
    const DataItem* stroke = index.GetNextDataItem();
    EXPECT_EQ(stroke->start, 7000u);
    EXPECT_EQ(stroke->text, R"(<?xml version="1.0" encoding="UTF-8" ?><module name="annotation">)"
                            R"(<command timestamp="5"  id="9"><p>1</p><p>2</p><p>3</p><p>4</p>)"
                            "</command></module>");
    EXPECT_EQ(rest(), "");
}

std::string flvTag(char type, char time, const std::string& body) {
    const char size = static_cast<char>(body.size());
    return std::string{type, 0, 0, size, 0, 0, time, 0, 0, 0, 0} + body +
           std::string{0, 0, 0, static_cast<char>(size + 11)};
}

const std::string flvHeader = "FLV\1\5\0\0\0\x09\0\0\0\0"s;

using Formats = ReplayTest;

TEST_F(Formats, AnFlvFileCutAnywhereGivesOnlyWholeTags) {
    const std::string first = flvHeader + flvTag(9, 1, "\x17");
    const std::string whole = first + flvTag(8, 2, "");
    for (size_t size = flvHeader.size(); size <= whole.size(); ++size) {
        CFlvReader reader;
        FlvHeader header;
        ASSERT_EQ(reader.OpenMemory(whole.substr(0, size)), RESULT_OK);
        ASSERT_EQ(reader.ReadHeader(header), RESULT_OK);
        std::optional<CVMFlvTag> tag;
        int count = 0;
        for (; reader.GetNextTag(tag) == RESULT_OK; ++count)
            EXPECT_FALSE(FlvPackageMaker().Assign(*tag));
        EXPECT_EQ(count, (size >= first.size()) + (size == whole.size()));
        if (count > 0) {
            ASSERT_EQ(reader.GetRTag(tag), RESULT_OK);
            EXPECT_EQ(int(tag->timestamp), count);
        }
    }
}

TEST_F(Formats, AGrowingFileWithTheRecordersBlockGivesEachTagOnce) {
    std::string bytes = flvHeader + "\2\0xy"s;
    for (int count = 0; count < 200; ++count) bytes += flvTag(8, 1, std::string(100, 'a'));
    const std::string path = folder + "growing.flv";
    FILE* file = std::fopen(path.c_str(), "wb");
    CFlvReader reader;
    ASSERT_EQ(reader.Open(path, false, false), RESULT_OK);
    bool begun = false;
    int count = 0;
    for (size_t at = 0; at < bytes.size(); at += 77) {
        std::fwrite(&bytes[at], 1, std::min<size_t>(77, bytes.size() - at), file);
        std::fflush(file);
        FlvHeader header;
        begun = begun || reader.ReadHeader(header) == RESULT_OK;
        EXPECT_EQ(begun, at + 77 >= 16384);
        for (std::optional<CVMFlvTag> tag; begun && reader.GetNextTag(tag) == RESULT_OK && tag;)
            ++count;
    }
    std::fclose(file);
    EXPECT_EQ(count, 200);
}

PackageList packagesOf(std::string segment) {
    CTsDemuxer demuxer;
    CTs2FlvH264 converter;
    demuxer.OpenMemory(std::move(segment));
    return GetAllTags(demuxer, converter);
}

TEST_F(Formats, ASegmentIsReadWithLateTablesLongPacketsAndDamage) {
    const std::string plain = sample("/segments/hls/record1.ts");
    const auto expected = packagesOf(plain);
    EXPECT_EQ(std::ranges::count_if(expected, &MediaPackage::IsFrame), 40);
    EXPECT_TRUE(std::ranges::is_sorted(expected, {}, &MediaPackage::timestamp));

    constexpr size_t packet = 188, tables = 3 * packet;
    std::string padded;
    for (size_t at = 0; at < plain.size(); at += packet)
        padded += plain.substr(at, packet) + std::string(16, 'G');
    for (const auto& odd : {padded, "rubbish" + plain.substr(tables) + plain.substr(0, tables)})
        EXPECT_TRUE(std::ranges::equal(packagesOf(odd), expected, {}, &MediaPackage::data,
                                       &MediaPackage::data));

    std::mt19937 random(1);
    for (size_t size = 0; size < 1500; ++size) {
        std::string damaged = plain.substr(0, size) + 'G';
        damaged[random() % damaged.size()] = static_cast<char>(random());
        EXPECT_LT(packagesOf(damaged).size(), 10u);
    }
}

TEST_F(Formats, SoundHasItsHeaderAndItsLevel) {
    EXPECT_THAT(BuildAdtsHeader(asBytes("\x12\x10"), 371).value(),
                ElementsAre(0xFF, 0xF9, 0x50, 0x80, 0x2F, 0x5F, 0xFC));
    EXPECT_FALSE(BuildAdtsHeader(asBytes("abc"), 371));
    for (const auto& [sample, level] : {std::pair<int16_t, int>(-32768, 90), {999, 0}, {5000, 40}})
        EXPECT_EQ(ComputeAudioLevel({&sample, 1}), level);
}

/// The ways of reading a record that the player doesn't use.
class Reader : public ReplayTest, public IDFlvReaderSink {
protected:
    ~Reader() override { reader.reset(); }

    void OnInit(int result, const RecordInfo& record) override {
        if (result == RESULT_OK) info = record;
    }
    void OnPackage(PackageList list) override {
        std::ranges::move(list, std::back_inserter(packages));
    }
    void OnStop(uint32_t) override { stopped = true; }

    void open(CDFlvReaderImp::Request request) {
        reader = CDFlvReaderImp::Create(this, std::move(request));
        ASSERT_TRUE(reader);
        reader->Init(0, true, true);
    }
    long count(MediaPackage::Type type) const {
        return std::ranges::count(packages, type, &MediaPackage::type);
    }

    std::string data() const {
        std::string all;
        for (const auto& package : packages) all += package.data;
        return all;
    }

    CSmartPointerT<IDFlvReader> reader;
    std::optional<RecordInfo> info;
    PackageList packages;
    bool stopped = false;
};

TEST_F(Reader, FetchesARecordAndHandsItOnInStretches) {
    open({.file = site.url("/speex/record.xml"),
          .baseUrl = "http://elsewhere/",
          .vod = true,
          .secondsPerLoop = 2,
          .tempPath = folder});
    ASSERT_TRUE(KitClock::passUntil([&] { return info.has_value(); }, 6s));
    reader->Start(5, false, false);
    KitClock::pass(100ms);
    EXPECT_NEAR(packages.back().timestamp, 5050, 50);

    uint32_t before = 0, after = 0, landing = 0;
    EXPECT_EQ(reader->GetNearKeyFrames(9000, before, after), RESULT_OK);
    EXPECT_EQ(std::pair(before / 100, after / 100), std::pair(80u, 100u));
    packages.clear();
    EXPECT_EQ(reader->Skip(9000, landing), RESULT_OK);
    EXPECT_EQ(landing, before);
    KitClock::pass(100ms);
    EXPECT_TRUE(stopped);
    EXPECT_EQ(count(MediaPackage::KeyFrame), 2);
    EXPECT_NEAR(packages.back().timestamp, 9000, 200);
}

TEST_F(Reader, AShortSkipKeepsTheFrameThatWasReadAhead) {
    const std::string key = "\x17\1\0\0\0"s, inter = "\x27\1\0\0\0"s;
    write("m.flv", flvHeader + flvTag(9, 1, key + 'a') + flvTag(9, 100, inter + 'b') +
                       flvTag(9, 120, inter + 'c'));
    const std::string index = write("record.xml", R"(<conf duration="1" flv="m.flv">)");
    for (const uint32_t position : {100, 110}) {
        packages.clear();
        open({.file = index});
        reader->Start(0, false, false);
        KitClock::pass(60ms);
        uint32_t landing = 0;
        PackageList group;
        ASSERT_EQ(reader->SkipByGetGroupVideo(position, landing, group), RESULT_OK);
        OnPackage(group);
        KitClock::pass(200ms);
        EXPECT_EQ(data(), "abc") << position;
    }
}

TEST_F(Reader, GoesOnIntoTheNextFileOfEveryVersion) {
    const struct {
        int version;
        std::string header;
        char secondStart; // as its file has it
    } cases[] = {
        {2, flvHeader, 0}, {3, flvHeader + "\1\0x"s, 0}, {4, flvHeader, 120}, {5, flvHeader, 120}};
    for (const auto& [version, header, secondStart] : cases) {
        write("a.flv", header + flvTag(8, 1, "-a") + flvTag(8, 100, "-b"));
        write("b.flv", header + flvTag(8, secondStart, "-c"));
        packages.clear();
        open({.file = write("record.xml", "<conf duration='1' ver='" + std::to_string(version) +
                                              R"('><module name="multirecord">
            <multirecord starttimestamp="0" stoptimestamp="0.12" multimedia="a.flv"/>
            <multirecord starttimestamp="0.12" stoptimestamp="1" multimedia="b.flv"/></module>)")});
        reader->Start(0, false, false);
        KitClock::pass(60ms);
        // It reads on, and has to find its way back to the very end of the first file.
        uint32_t before = 0, after = 0;
        reader->GetNearKeyFrames(500, before, after);
        KitClock::pass(200ms);
        EXPECT_EQ(data(), "abc") << version;
        EXPECT_EQ(packages.back().timestamp, 120u) << version;
    }
}

TEST_F(Reader, MergesSoundThatIsKeptApart) {
    write("main.flv", flvHeader + flvTag(8, 10, "-a") + flvTag(8, 120, "-c"));
    write("apart.flv", flvHeader + flvTag(8, 0, "-b") + flvTag(8, 100, "-d"));
    open(
        {.file = write("record.xml",
                       R"(<conf duration="1" flvstarttimestamp="0" flv="main.flv" subflv="apart.flv"
        subflvstarttimestamp="0.1"><module name="document">none</module>)")});
    EXPECT_EQ(info.value().streamCount, 2);
    reader->Start(0, false, true);
    EXPECT_EQ(data(), "abcd");
    EXPECT_TRUE(stopped);
    std::string xml;
    EXPECT_EQ(reader->GetDocumentXml(xml, false), RESULT_OK);
    EXPECT_THAT(xml, HasSubstr("?><module name=\"document\">none"));
}

} // namespace
