#include "kit/replay/Playback.h"
#include "support/kit/Shell.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using namespace std::string_literals;

constexpr size_t flvHeaderSize = 13;

/// One thing in a media file.
struct Tag {
    uint32_t time;
    std::string bytes; // all of the tag

    bool isConfiguration() const { return bytes[0] == 18 || bytes[12] == 0; }
    bool isFrame() const { return bytes[0] == 9 && !isConfiguration(); }
    bool isKeyFrame() const { return isFrame() && bytes[11] == 0x17; }
    std::string at(uint32_t newTime) const {
        std::string moved = bytes;
        for (const int place : {4, 5, 6}) moved[place] = char(newTime >> 8 * (6 - place));
        return moved;
    }
};

std::vector<Tag> tagsOf(const std::string& flv) {
    std::vector<Tag> tags;
    for (size_t at = flvHeaderSize, size; at < flv.size(); at += size) {
        const Bytes head = asBytes(flv).subspan(at);
        size = 15 + bigEndian(head.subspan(1, 3));
        tags.push_back({bigEndian(head.subspan(4, 3)), flv.substr(at, size)});
    }
    return tags;
}

std::string seconds(uint32_t time) { return std::to_string(time / 1000.0); }

std::string chatAt(int second) {
    return "<chat timestamp='" + std::to_string(second) + "'><ems sender='a'>hello</ems></chat>";
}

enum class Way { Parts, File, Hls, PartsOnDisk, FileOnDisk, FileWithoutKeys };

/// A class of 12 seconds in three parts, with ten pictures a second and a key frame every two
/// seconds. Some of it is missing or has moved.
class Irregular : public Playback, public testing::WithParamInterface<Way> {
protected:
    /// `edit` may change a tag's time, and says whether it stays.
    void open(const std::function<bool(Tag&)>& edit, const std::string& modules = "",
              uint32_t quietEnd = 100) {
        std::filesystem::create_directories(folder + "odd");
        const std::string original = sample("/segments/media.flv");
        std::string start = original.substr(0, flvHeaderSize); // of each file
        std::vector<Part> parts(3);
        for (Tag tag : tagsOf(original)) {
            if (tag.isConfiguration()) start += tag.bytes;
            else if (Part& part = parts.at(std::min(tag.time / 4000, 2u)); edit(tag))
                part.push_back(std::move(tag));
        }
        const Way way = GetParam();
        if (way == Way::Hls) writePlayList(start, parts);
        const bool whole = way != Way::Parts && way != Way::PartsOnDisk;
        write("odd/page.swf", sample("/segments/page1.swf"));
        write("odd/record.xml", "<conf duration='" + seconds(parts.back().back().time + quietEnd) +
                                    "' starttime='2026-03-05 19:00:00' audiocodec='10' " +
                                    (way == Way::Hls ? "hls='list' hlsaudioonly='list' " : "") +
                                    (whole ? "ver='1' flv='media.flv'>" + writeFile(start, parts)
                                           : "ver='2'>" + writeParts(start, parts)) +
                                    modules + "</conf>");
        for (const auto& file : std::filesystem::directory_iterator(folder + "odd"))
            site.answer("/odd/" + file.path().filename().string(), {*readWholeFile(file.path())});
        play();
        ASSERT_TRUE(KitClock::passUntil([&] { return !viewer.events.empty(); }));
    }
    void play() { Playback::play("odd", GetParam() < Way::PartsOnDisk); }

    /// The time of the picture that is seen.
    int seen() const {
        static const std::string all =
            outputOf("ffmpeg -v error -i " + quoted(SAMPLE_RECORDS "/segments/media.flv") +
                     " -fps_mode passthrough -pix_fmt rgb24 -f rawvideo -");
        constexpr size_t size = 160 * 120 * 3;
        if (viewer.pictures.empty()) return -1;
        size_t at = 0;
        while (at < all.size() && all.compare(at, size, viewer.pictures.back().second)) at += size;
        return at < all.size() ? int(at / size * 100) : -2;
    }

    /// She hears the class from there on, at once.
    void expectArrival(uint32_t place) {
        viewer.position = 0;
        ASSERT_EQ(player->Seek1(place), RESULT_OK);
        EXPECT_TRUE(KitClock::passUntil([&] { return viewer.position > 0; }, 200ms));
        EXPECT_NEAR(viewer.landing, place, 100);
        EXPECT_NEAR(viewer.position, place, 200);
    }

private:
    using Part = std::vector<Tag>;

    std::string writeFile(std::string file, const std::vector<Part>& parts) {
        std::string keys;
        for (const Part& part : parts) append(part, 0, file, keys);
        write("odd/media.flv", file);
        if (GetParam() == Way::FileWithoutKeys) return {};
        return "<module name='videokey'>" + keys + "</module>";
    }

    /// The index names the last part first.
    std::string writeParts(const std::string& start, const std::vector<Part>& parts) {
        std::string records;
        for (const Part& part : parts) {
            const uint32_t begin = part.front().time;
            const std::string name = seconds(begin) + ".flv";
            std::string file = start, keys;
            append(part, begin, file, keys);
            write("odd/" + name, file);
            records.insert(0, "<multirecord starttimestamp='" + seconds(begin) +
                                  "' stoptimestamp='" + seconds(part.back().time + 50) +
                                  "' multimedia='" + name + "'><videokeys>" + keys +
                                  "</videokeys></multirecord>");
        }
        return "<module name='multirecord'>" + records + "</module>";
    }

    void writePlayList(const std::string& start, const std::vector<Part>& parts) {
        std::string list;
        uint32_t begin = 0;
        for (size_t number = 0; number < parts.size(); ++number) {
            const bool isLast = number + 1 == parts.size();
            const uint32_t end =
                isLast ? parts[number].back().time + 50 : parts[number + 1].front().time;
            const std::string name = std::to_string(number) + ".ts";
            list += "#EXTINF:" + seconds(end - begin) + ",\n" + name + "\n";
            begin = end;
            std::string file = start, keys;
            append(parts[number], 0, file, keys);
            outputOf("ffmpeg -v error -copyts -i " + quoted(write("part.flv", file)) +
                     " -c copy -muxdelay 0 -muxpreload 0 -output_ts_offset 1 " +
                     quoted(folder + "odd/" + name));
        }
        write("odd/list", list);
    }

    static void append(const Part& part, uint32_t begin, std::string& file, std::string& keys) {
        for (const Tag& tag : part) {
            if (tag.isKeyFrame())
                keys += "<videokey timestamp='" + seconds(tag.time - begin) + "' filepos='" +
                        std::to_string(file.size()) + "' isconfig='0'/>";
            file += tag.at(tag.time - begin);
        }
    }
};

INSTANTIATE_TEST_SUITE_P(, Irregular,
                         testing::Values(Way::Parts, Way::File, Way::Hls, Way::PartsOnDisk,
                                         Way::FileOnDisk, Way::FileWithoutKeys));

TEST_P(Irregular, WhereTheCameraIsOffASeekArrivesWithTheSound) {
    open([](Tag& tag) { return !tag.isFrame() || tag.time < 2500 || tag.time >= 10'000; });
    ASSERT_TRUE(playTo(200));
    for (const auto& [place, picture] : {std::pair(11'000, 11'000),
                                         {9000, 2400},
                                         {2600, 2400},
                                         {7000, 2400},
                                         {500, 500},
                                         {3990, 2400},
                                         {4010, 2400},
                                         {7990, 2400},
                                         {8010, 2400},
                                         {11'900, 11'900}}) {
        SCOPED_TRACE(place);
        expectArrival(place);
        EXPECT_NEAR(seen(), picture, 100);
    }
}

TEST_P(Irregular, APictureThatIsFromElsewhereGoes) {
    open([](Tag& tag) { return !tag.isFrame() || tag.time >= 6000; });
    ASSERT_TRUE(playTo(7000));
    viewer.sizes.clear();
    for (const int place : {0, 3000}) {
        expectArrival(place);
        KitClock::pass(200ms);
        EXPECT_THAT(viewer.sizes, ElementsAre(std::pair(0, 0)));
        EXPECT_THAT(viewer.pictures, testing::IsEmpty());
        ASSERT_TRUE(playTo(6200));
        EXPECT_THAT(std::exchange(viewer.sizes, {}), Contains(std::pair(160, 120)));
    }
}

TEST_P(Irregular, PicturesThatComeSeldomAreSeenInTheirTime) {
    open([](Tag& tag) { return !tag.isFrame() || tag.time / 100 % 40 == 0; });
    for (const int picture : {0, 4000, 8000}) {
        ASSERT_TRUE(playTo(picture + 100));
        EXPECT_EQ(seen(), picture);
    }
    for (const auto& [place, picture] : {std::pair(5000, 4000), {11'000, 8000}, {100, 0}}) {
        ASSERT_EQ(player->Seek1(place), RESULT_OK);
        player->Pause();
        KitClock::settle();
        EXPECT_EQ(seen(), picture);
        player->Resume();
    }
    player->SpeedPlay(8);
    ASSERT_TRUE(playTo(8200));
    EXPECT_EQ(seen(), 8000);
}

TEST_P(Irregular, ABreakIsLeftOutAndWhatHappensInItIsNot) {
    std::string chat; // a line every second
    for (int second = 0; second < 166; ++second) chat += chatAt(second);
    const std::string modules =
        "<module name='chat'>" + chat +
        "</module>"
        "<module name='document'><document id='1'>"
        "<page id='1' content='page.swf' starttimestamp='0' stoptimestamp='60'/>"
        "<page id='2' content='page.swf' starttimestamp='60' stoptimestamp='200'/></document>"
        "</module><module name='annotation'><command id='1' timestamp='6'></command>"
        "<command id='2' timestamp='100'></command>"
        "<command id='3' timestamp='171'></command></module>" // after the class
        "<module name='document action'><command timestamp='165' frameIdx='7'/></module>";
    open(
        [](Tag& tag) {
            tag.time += tag.time >= 8000 ? 140'000 : tag.time >= 4000 ? 120'000 : 20'000;
            return true;
        },
        modules, 18'000);
    viewer.events.clear();
    const auto start = steadyNow();
    ASSERT_TRUE(playToEnd());
    EXPECT_NEAR((steadyNow() - start) / 1ms, 12'200, 400);
    EXPECT_EQ(viewer.events,
              (Texts{"page 0", "annotation 6000", "page 60000", "annotation 100000", "step 7"}));
    EXPECT_NEAR(viewer.sound.size() / 32.0, 12'000, 300);
    EXPECT_EQ(viewer.chats.size(), 166);

    viewer = {};
    play();
    ASSERT_TRUE(playTo(20'000));
    for (const int place : {70'000, 123'000}) {
        ASSERT_EQ(player->Seek1(place), RESULT_OK);
        viewer.position = 0;
        EXPECT_TRUE(KitClock::passUntil([&] { return viewer.position > 0; }, 200ms));
        EXPECT_NEAR(viewer.position, 124'000, 200);
        EXPECT_EQ(viewer.landing, place);
        EXPECT_EQ(viewer.events.front(), "page 60000");
        EXPECT_EQ(viewer.events.back(), "annotation 100000");
    }
}

TEST_P(Irregular, BesideAThousandLinesOfChatSpeechComesInItsTime) {
    std::string chat;
    for (const int second : {2, 50})
        for (int line = 0; line < 1000; ++line) chat += chatAt(second);
    open(
        [](Tag& tag) {
            tag.time += tag.time >= 4000 ? 100'000 : 0;
            return true;
        },
        "<module name='chat'>" + chat + "</module>");
    for (const int place : {1500, 104'000}) {
        ASSERT_TRUE(playTo(place));
        const auto start = steadyNow();
        ASSERT_TRUE(playTo(place + 1000));
        EXPECT_NEAR((steadyNow() - start) / 1ms, 1000, 100) << place;
    }
    EXPECT_EQ(viewer.chats.size(), 2000);
}

TEST_P(Irregular, WherePartsOverlapNothingIsHeardTwiceAndTheTimeNeverGoesBack) {
    open([](Tag& tag) {
        tag.time -= tag.time >= 8000 ? 2500 : tag.time >= 4000 ? 1000 : 0;
        return true;
    });
    const auto start = steadyNow();
    uint32_t latest = 0;
    while (!viewer.stopped && steadyNow() - start < 20s) {
        KitClock::pass(10ms);
        ASSERT_GE(viewer.position, latest);
        latest = viewer.position;
    }
    EXPECT_NEAR((steadyNow() - start) / 1ms, 9500, 400);
    EXPECT_NEAR(viewer.sound.size() / 32.0, 9500, 300);
}

} // namespace
