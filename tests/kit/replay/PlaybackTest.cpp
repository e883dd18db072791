#include <sys/resource.h>

#include <cmath>
#include <csignal>
#include <cstring>

#include "kit/base/core/Bytes.h"
#include "kit/replay/Playback.h"
#include "support/kit/Shell.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

struct Road {
    std::string record;
    bool online;
    Texts media;

    friend void PrintTo(const Road& road, std::ostream* out) {
        *out << road.record << (road.online ? "-online" : "-on-disk");
    }
};

const Texts wholeClass{
    "init 12",         "page 0",     "page 2000", "step 1",          "step 2", "step 3",
    "annotation 3600", "page 4000",  "step 1",    "annotation 5100", "step 2", "page 6000",
    "step 1",          "step 2",     "page 8000", "step 1",          "step 2", "step 3",
    "annotation 9500", "page 10000", "step 1"};

class Roads : public Playback, public testing::WithParamInterface<Road> {
protected:
    int play() { return Playback::play(GetParam().record, GetParam().online); }

    static std::string decodedByFFmpeg(const std::string& format) {
        // Its own decoder takes only the first frame of a packet.
        const std::string decoder = GetParam().record == "speex" ? "-c:a libspeex" : "";
        std::string all;
        for (const auto& file : GetParam().media)
            all += outputOf("ffmpeg -v error " + decoder + " -i " +
                            quoted(SAMPLE_RECORDS "/" + GetParam().record + "/" + file) + " " +
                            format + " -");
        return all;
    }

    /// Each is one that FFmpeg has for its time or shortly before.
    void expectRightPictures() {
        constexpr size_t size = 160 * 120 * 3;
        const auto all = decodedByFFmpeg("-fps_mode passthrough -pix_fmt rgb24 -f rawvideo");
        for (const auto& [time, bytes] : viewer.pictures) {
            size_t frame = 0;
            while (frame * size < all.size() && all.compare(frame * size, size, bytes)) ++frame;
            ASSERT_LT(frame * size, all.size()) << "a damaged picture at " << time;
            EXPECT_NEAR(time, frame * 100.0, viewer.landing ? 2100 : 300);
        }
    }
};

const Texts threeParts{"part0.flv", "part4.flv", "part8.flv"};
INSTANTIATE_TEST_SUITE_P(
    , Roads,
    testing::Values(Road{"parts", true, threeParts}, Road{"parts", false, threeParts},
                    Road{"speex", true, {"media.flv"}}, Road{"speex", false, {"media.flv"}},
                    Road{"segments", true, {"media.flv"}}, Road{"segments", false, {"media.flv"}}));

double loudness(const std::string& pcm, size_t second) {
    std::vector<int16_t> samples(16000);
    std::memcpy(samples.data(), &pcm.at(second * 32000), 32000);
    double sum = 0;
    for (const double one : samples) sum += one * one;
    return std::sqrt(sum / 16000);
}

TEST_P(Roads, PlayTheWholeClassInItsTime) {
    const auto start = steadyNow();
    ASSERT_EQ(play(), RESULT_OK);
    ASSERT_TRUE(playToEnd());

    EXPECT_NEAR((steadyNow() - start) / 1ms, 12'100, 300);
    EXPECT_EQ(viewer.events, wholeClass);
    EXPECT_EQ(viewer.chats.size(), 7u);
    ASSERT_EQ(viewer.pages.size(), 6u);
    EXPECT_EQ(viewer.pages[4].pages[0].title, "例题");
    EXPECT_TRUE(viewer.page == sample("/parts/page6.swf"));
    EXPECT_THAT(readWholeFile(viewer.animations).value(), testing::HasSubstr("<slide"));

    EXPECT_THAT(viewer.sizes, ElementsAre(std::pair(160, 120)));
    EXPECT_GT(viewer.pictures.size(), 50u);
    expectRightPictures();
    const auto sound = decodedByFFmpeg("-ar 16000 -ac 1 -f s16le");
    ASSERT_NEAR(viewer.sound.size(), sound.size(), 4000);
    for (size_t second = 0; second < 11; ++second)
        EXPECT_NEAR(loudness(viewer.sound, second), loudness(sound, second),
                    loudness(sound, second) * 0.3 + 100);

    EXPECT_EQ(player->Stop(), RESULT_OK);
    EXPECT_FALSE(std::filesystem::exists(viewer.animations));
}

TEST_P(Roads, SeeksShowThePageWithItsDrawingsAndWholePictures) {
    play();
    ASSERT_TRUE(KitClock::passUntil([&] { return !viewer.events.empty(); }));
    for (const auto& [target, page] : {std::pair(9400u, 8000), {5300u, 4000}}) {
        player->Pause();
        ASSERT_EQ(player->Seek1(target), RESULT_OK);
        viewer.position = 0;
        viewer.chats.clear();
        ASSERT_TRUE(playTo(target + 200));

        EXPECT_NEAR(viewer.landing, target, GetParam().record == "speex" ? 2000 : 100);
        EXPECT_LT(viewer.position, target + 400);
        EXPECT_THAT(viewer.events, Contains("page " + std::to_string(page)));
        EXPECT_THAT(viewer.events, Contains(page == 8000 ? "annotation 9500" : "annotation 5100"));
        EXPECT_LE(viewer.chats.size(), 1u);
        EXPECT_FALSE(viewer.buffering);
        ASSERT_TRUE(playTo(target + 1000));
        ASSERT_THAT(viewer.pictures, Not(IsEmpty()));
        expectRightPictures();
    }
    player->Seek1(50'000);
    EXPECT_TRUE(KitClock::passUntil([&] { return viewer.stopped; }, 3s));
}

TEST_P(Roads, PauseHoldsAndSpeedShortensTimeAndSound) {
    play();
    player->Pause(); // most are still being opened
    KitClock::pass(5s);
    EXPECT_THAT(viewer.events, ElementsAre("init 12"));
    player->Resume();
    ASSERT_TRUE(playTo(2000));
    player->Pause();
    const int calls = viewer.calls;
    KitClock::pass(30s);
    EXPECT_EQ(viewer.calls, calls);

    player->Resume();
    EXPECT_EQ(player->SpeedPlay(4), RESULT_OK);
    EXPECT_EQ(player->SpeedPlay(9), RESULT_FAILURE);
    viewer.sound.clear();
    const auto start = steadyNow();
    ASSERT_TRUE(playToEnd());
    EXPECT_NEAR((steadyNow() - start) / 1ms, 5100, 300);
    EXPECT_NEAR(viewer.sound.size() / 32.0, 5000, 300);
}

TEST_P(Roads, AVideoThatWasClosedGoesOnWithThePictureOfItsTime) {
    play();
    ASSERT_TRUE(playTo(1000));
    player->CloseVideo(true);
    viewer.pictures.clear();
    ASSERT_TRUE(playTo(3500));
    EXPECT_THAT(viewer.pictures, IsEmpty());
    player->CloseVideo(false);
    ASSERT_TRUE(playTo(4500));
    ASSERT_THAT(viewer.pictures, Not(IsEmpty()));
    expectRightPictures();
}

TEST_P(Roads, NothingIsLateAfterTheProgramStoodStill) {
    play();
    for (const uint32_t place : {1000, 5000}) {
        ASSERT_TRUE(playTo(place));
        KitClock::jump(3s);
        KitClock::settle();
        EXPECT_LT(viewer.position, place + 300);
    }
    ASSERT_TRUE(playToEnd());
    EXPECT_NEAR(viewer.sound.size() / 32.0, 12'000, 300);
}

TEST_P(Roads, ASlowProgramHearsTheWholeClassInItsTime) {
    // The lengths of its turns, again and again
    for (const std::vector<CTimeValueWrapper>& turns :
         {std::vector<CTimeValueWrapper>{130ms, 150ms},
          {50ms, 400ms},
          {50ms, 50ms, 50ms, 50ms, 300ms}}) {
        viewer = {};
        play();
        ASSERT_TRUE(playTo(100));
        const auto start = steadyNow();
        for (size_t turn = 0; !viewer.stopped && steadyNow() - start < 60s; ++turn) {
            KitClock::jump(turns[turn % turns.size()]);
            KitClock::settle();
        }
        EXPECT_NEAR((steadyNow() - start) / 1ms, 12'000, 700);
        EXPECT_NEAR(viewer.sound.size() / 32.0, 12'000, 300);
        player->Stop();
    }
}

TEST_P(Roads, EveryCallMayStopSeekPlayOrDestroy) {
    const std::function<void()> reactions[] = {
        [&] { player->Stop(); },
        [&] { DestroyOfflinePlayer(), player = nullptr; },
        [&] { player->Seek1(11'000); },
        [&] { player->Stop(), Playback::play("speex", false); },
    };
    for (const char* call : {"init", "audio", "size", "video", "page", "step", "annotation", "chat",
                             "seek", "buffer", "stop"}) {
        for (const auto& reaction : reactions) {
            int callsThen = 0;
            viewer = {};
            viewer.trigger = call;
            viewer.reaction = [&] { reaction(), callsThen = viewer.calls; };
            play();
            KitClock::pass(100ms);
            for (const uint32_t place : {9300, 0, 11'800}) {
                if (!callsThen) player->Seek1(place);
                std::ignore = KitClock::passUntil([&] { return callsThen > 0; }, 2500ms);
            }
            ASSERT_GT(callsThen, 0) << call;
            KitClock::pass(150ms);
            if (&reaction < reactions + 2) {
                EXPECT_EQ(viewer.calls, callsThen) << call;
            }
            if (player) player->Stop();
        }
    }
}

TEST_F(Playback, ASeekBeforeTheRecordIsOpenHasNoEffect) {
    site.trouble("/segments/hls/record.m3u8", {.stallAt = 0, .times = 1});
    play("segments");
    KitClock::pass(1s);
    EXPECT_NE(player->Seek1(8000), RESULT_OK);
    ASSERT_TRUE(playTo(500));
    EXPECT_LT(viewer.position, 700);
}

TEST_F(Playback, SaysThatItWaitsAndGoesOnWhenTheServerDoes) {
    for (const auto& [record, file] :
         {std::pair("parts", "/parts/part4.flv"), {"segments", "/segments/hls/record1.ts"}}) {
        viewer = {};
        site.trouble(file, {.stallAt = 20'000, .times = 1});
        play(record);
        KitClock::pass(9s);
        EXPECT_TRUE(viewer.buffering);
        EXPECT_LT(viewer.position, 8000u);
        const uint32_t left = 12'000 - viewer.position;
        ASSERT_TRUE(KitClock::passUntil([&] { return !viewer.buffering; }, 10s));
        const auto start = steadyNow();
        ASSERT_TRUE(playToEnd());
        EXPECT_NEAR((steadyNow() - start) / 1ms, left, 500) << "what was late came in a heap";
        EXPECT_NEAR(viewer.sound.size() / 32.0, 12'000, 300);
    }
}

TEST_F(Playback, ABreakInTheConnectionLosesNothing) {
    for (const std::string record : {"parts", "speex", "segments"}) {
        SCOPED_TRACE(record);
        viewer = {};
        viewer.trigger = "init";
        viewer.reaction = [&] { site.breakConnections(true); };
        play(record);
        KitClock::pass(5s);
        site.breakConnections(false);
        viewer.sound.clear();
        player->Seek1(0); // slides whose time had passed are not for ever gone
        ASSERT_TRUE(playToEnd());
        EXPECT_EQ(viewer.events, Texts(wholeClass.begin() + 1, wholeClass.end()));
        EXPECT_NEAR(viewer.sound.size() / 32.0, 12'000, 300);
    }
}

TEST_F(Playback, AServiceThatIsAwayIsAskedUntilItIsBack) {
    for (const auto& [record, file] : {std::pair("parts", "/parts/part0.flv"),
                                       {"parts", "/parts/part4.flv"},
                                       {"speex", "/speex/media.flv"},
                                       {"segments", "/segments/hls/record1.ts"},
                                       {"parts", "/parts/page3.swf"},
                                       {"segments", "/segments/page3.swf"}}) {
        SCOPED_TRACE(file);
        for (const int status : {503, 403}) {
            viewer = {};
            site.trouble(file, {.status = status, .times = 5});
            play(record);
            ASSERT_TRUE(playToEnd());
            EXPECT_EQ(viewer.events, wholeClass);
            EXPECT_NEAR(viewer.sound.size() / 32.0, 12'000, 300);
        }
    }
}

TEST_F(Playback, ALoginPageOfTheNetworkIsNoPartOfTheRecord) {
    const std::string page = "<!DOCTYPE html><html><body>Sign in to our network</body></html>";
    for (const auto& [record, file] : {std::pair("parts", "/parts/part4.flv"),
                                       {"speex", "/speex/media.flv"},
                                       {"segments", "/segments/hls/record1.ts"},
                                       {"segments", "/segments/page3.swf"},
                                       {"parts", "/parts/page3.swf"},
                                       {"parts", "/parts/anno.xml"}}) {
        SCOPED_TRACE(file);
        viewer = {};
        // The first answer breaks off, and she is signed out.
        site.answer(file, {sample(file), page, page, page, sample(file)});
        site.trouble(file, {.cutAt = 500, .times = 1});
        play(record);
        ASSERT_TRUE(playToEnd());
        EXPECT_EQ(viewer.events, wholeClass);
        EXPECT_NEAR(viewer.sound.size() / 32.0, 12'000, 300);
    }
}

TEST_F(Playback, OpensOverAConnectionThatBreaksAndFromABusyService) {
    for (const RecordSite::Trouble& trouble :
         {RecordSite::Trouble{.cutAt = 0, .times = 15}, {.status = 503, .times = 15}}) {
        for (const char* file : {"/segments/record.xml", "/segments/hls/record.m3u8"}) {
            viewer = {};
            site.trouble(file, trouble);
            play("segments");
            EXPECT_TRUE(playTo(100)) << file;
        }
    }
}

TEST_F(Playback, PlaysBehindAProxyThatCutsEachConnection) {
    for (const std::string record : {"parts", "speex", "segments"}) {
        SCOPED_TRACE(record);
        for (const auto& file :
             std::filesystem::recursive_directory_iterator(SAMPLE_RECORDS "/" + record))
            site.trouble(file.path().string().substr(sizeof SAMPLE_RECORDS - 1), {.cutAt = 3000});
        viewer = {};
        play(record);
        ASSERT_TRUE(playToEnd());
        EXPECT_EQ(viewer.events, wholeClass);
        EXPECT_NEAR(viewer.sound.size() / 32.0, 12'000, 300);
    }
}

TEST_F(Playback, ASilentConnectionDelaysOnlyItsOwnSlideUntilASeek) {
    for (const std::string record : {"parts", "segments"}) {
        SCOPED_TRACE(record);
        site.trouble("/" + record + "/page1.swf", {.stallAt = 100, .times = 1});
        viewer = {};
        play(record);
        ASSERT_TRUE(playTo(5800));
        EXPECT_THAT(viewer.events, Not(Contains("page 0")));
        EXPECT_THAT(viewer.events, testing::IsSupersetOf({"page 2000", "annotation 3600",
                                                          "page 4000", "annotation 5100"}));
        player->Seek1(500);
        viewer.position = 0;
        ASSERT_TRUE(playTo(700));
        EXPECT_THAT(viewer.events, Contains("page 0"));
    }
}

TEST_F(Playback, AnIndexThatWasCutOffPlaysUpToThere) {
    const std::string index = sample("/speex/record.xml");
    site.answer("/speex/record.xml", {index.substr(0, index.rfind("</module>"))});
    play("speex");
    ASSERT_TRUE(playToEnd());
    EXPECT_THAT(viewer.events, Contains("page 10000"));
}

TEST_F(Playback, GoesOnWhenTheDiskHasRoomAgain) {
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full{20'000, before.rlim_max};
    std::signal(SIGXFSZ, SIG_IGN);
    for (const std::string record : {"speex", "segments"}) {
        viewer = {};
        setrlimit(RLIMIT_FSIZE, &full);
        play(record);
        KitClock::pass(20s);
        EXPECT_TRUE(viewer.buffering);
        setrlimit(RLIMIT_FSIZE, &before);
        ASSERT_TRUE(playToEnd());
        EXPECT_NEAR(viewer.sound.size() / 32.0, 12'000, 300);
    }
    EXPECT_LE(site.requests("/segments/hls/record0.ts").size(), 7u) << "it comes in vain each time";
}

TEST_F(Playback, LoadsNothingWhileThatIsHeld) {
    for (const auto& [record, file] :
         {std::pair("speex", "/speex/media.flv"), {"segments", "/segments/hls/record0.ts"}}) {
        SCOPED_TRACE(record);
        const auto requests = [&site = site, file = file] { return site.requests(file); };
        viewer = {};
        if (player) player->HoldLoading(true);
        play(record);
        player->HoldLoading(true);
        KitClock::pass(5s);
        EXPECT_THAT(viewer.events, IsEmpty());

        site.trouble(file, {.stallAt = 30'000, .times = 1});
        player->HoldLoading(false);
        ASSERT_TRUE(KitClock::passUntil([&] { return !requests().empty(); }));
        player->HoldLoading(true);
        KitClock::pass(120s);
        EXPECT_EQ(requests().size(), 1u);
        player->HoldLoading(false);
        ASSERT_TRUE(playToEnd());
        EXPECT_EQ(viewer.events, wholeClass);
        EXPECT_EQ(requests().back().from, 30'000u);
    }
}

TEST_F(Playback, ReportsWhyARecordDoesNotOpenAndCanTryAgain) {
    const std::string index = sample("/parts/record.xml");
    const std::pair<std::string, std::string> cases[] = {
        {"<conf>", "init -10011"},
        {replaced(index, "audiocodec=\"10\"", ""), "init -10001"},
        {R"(<conf normal="record.xml">)", "init -10001"},
        {R"(<conf normal="../parts/record.xml">)", "init -10001"},
        {replaced(sample("/segments/record.xml"), "hls/sound", "else/sound"), "init -10001"},
        {sample("/segments/record.xml"), "init -20014"},
        {R"(<conf normal="new/other.xml">)", "init 12"}};
    site.answer("/odd/new/other.xml", {index});
    play("odd");
    KitClock::pass(1s);
    EXPECT_THAT(viewer.events, ElementsAre("init -12"));
    for (const auto& [text, outcome] : cases) {
        viewer = {};
        site.answer("/odd/record.xml", {text});
        play("odd");
        KitClock::settle();
        EXPECT_THAT(viewer.events, Contains(outcome)) << text.substr(0, 200);
    }
    EXPECT_EQ(player->Play("", &viewer, true, "", ""), RESULT_INVALID_ARGUMENT);
    EXPECT_EQ(player->Play(folder + "nowhere.xml", &viewer, true, "", ""), RESULT_FAILURE);
    EXPECT_EQ(CreateOfflinePlayer(1, 2, ""), nullptr);
}

TEST_F(Playback, PassesSegmentsAndPagesThatAreOfNoUse) {
    site.answer(
        "/segments/hls/record.m3u8",
        {"#EXTINF:1,\r\n../../outside.ts\r\n#EXTINF:1,\r\nempty.ts\r\n#EXTINF:2,\nmissing.ts\n"
         "#EXTINF:4,\nrecord1.ts"});
    site.answer("/segments/hls/empty.ts", {""});
    site.trouble("/segments/page3.swf", {.status = 404});
    play("segments");
    ASSERT_TRUE(playToEnd());
    EXPECT_NEAR(viewer.position, 8000, 200);
    EXPECT_THAT(viewer.events, Not(Contains("page 4000")));
    EXPECT_THAT(viewer.events, Not(Contains("annotation 5100"))) << "drawn on another page";
    EXPECT_THAT(viewer.events, Contains("page 6000"));
    EXPECT_THAT(site.requests("/segments/hls/../../outside.ts"), IsEmpty());
    EXPECT_EQ(site.requests("/segments/hls/missing.ts").size(), 1u);

    site.trouble("/parts/part4.flv", {.status = 404});
    viewer = {};
    play("parts");
    ASSERT_TRUE(playToEnd());
    EXPECT_NEAR(viewer.sound.size() / 32.0, 8000, 300);
}

TEST_F(Playback, ASeekBehindTheLastMediaEndsARecordThatIsSaidToBeLonger) {
    const std::string index = sample("/parts/record.xml");
    site.answer("/parts/record.xml", {replaced(index, "duration=\"12\"", "duration=\"20\"")});
    play("parts");
    ASSERT_TRUE(playTo(1000));
    player->Pause();
    player->Seek1(15'000);
    EXPECT_TRUE(KitClock::passUntil([&] { return viewer.stopped; }, 1s));
}

TEST_F(Playback, WithoutAnyOfItsMediaARecordCannotBePlayed) {
    site.answer("/empty/record.xml", {sample("/speex/record.xml")});
    site.answer("/empty/media.flv", {""});
    for (const char* file :
         {"/speex/media.flv", "/parts/part0.flv", "/parts/part4.flv", "/segments/hls/record0.ts",
          "/segments/hls/record1.ts", "/segments/hls/record2.ts"})
        site.trouble(file, {.status = 404});
    const auto outcome = [&](const std::string& record, uint32_t place) {
        viewer = {};
        play(record);
        std::ignore = KitClock::passUntil([&] { return !viewer.events.empty(); });
        if (place) player->Seek1(place);
        KitClock::pass(12s);
        return viewer.stopped ? "ended" : viewer.events.back();
    };
    for (const uint32_t place : {0, 7000}) {
        EXPECT_EQ(outcome("speex", place), "init -20014") << place;
        EXPECT_EQ(outcome("empty", place), "init -20014") << place;
        EXPECT_EQ(outcome("segments", place), "init -20014") << place;
        EXPECT_EQ(outcome("parts", place), "ended") << "the last part is there";
    }
    site.trouble("/parts/part8.flv", {.status = 404});
    EXPECT_EQ(outcome("parts", 0), "init -20014");
    site.trouble("/parts/part0.flv", {.stallAt = 30'000});
    EXPECT_EQ(outcome("parts", 9000), "ended") << "the first part is on its way";
}

TEST_F(Playback, ARecordWhoseMediaAreRefusedSaysSoInSeconds) {
    for (const char* file :
         {"/speex/media.flv", "/parts/part0.flv", "/parts/part4.flv", "/parts/part8.flv",
          "/segments/hls/record0.ts", "/segments/hls/record1.ts", "/segments/hls/record2.ts"})
        site.trouble(file, {.status = 403});
    for (const char* record : {"speex", "parts", "segments"}) {
        viewer = {};
        play(record);
        EXPECT_TRUE(KitClock::passUntil(
            [&] { return !viewer.events.empty() && viewer.events.back() == "init -20014"; }, 13s))
            << record;
    }
}

TEST_F(Playback, APageThatNeverComesHoldsUpNothingBehindIt) {
    site.trouble("/segments/page3.swf", {.status = 503});
    play("segments");
    ASSERT_TRUE(playToEnd());
    EXPECT_THAT(viewer.events, Not(Contains("annotation 5100")));
    EXPECT_THAT(viewer.events, testing::IsSupersetOf({"page 6000", "annotation 9500"}));
    EXPECT_EQ(viewer.chats.size(), 7u);
}

TEST_F(Playback, TheNextRecordFindsNothingOfTheOneBefore) {
    play("segments");
    ASSERT_TRUE(playTo(1000));
    site.answer("/speex/page1.swf", {"another page\1"});
    viewer = {};
    play("speex");
    ASSERT_TRUE(playTo(1000));
    EXPECT_EQ(viewer.page, "another page\1");
    EXPECT_TRUE(read("cache/media.flv") == sample("/speex/media.flv"));
}

TEST_F(Playback, TakesTheChatFromTheHistoryWhenTheRecordHasNone) {
    const auto chat = [](int second, const std::string& words) {
        return "<chat time='" + std::to_string(1772737200 + second) +
               "' sender='a&amp;b' senderId='1'>" + words + "</chat>";
    };
    const auto page = [](const std::string& more, const std::string& chats) {
        return "<chatHistoryResponse><chatlist more='" + more + "'>" + chats +
               "</chatlist></chatHistoryResponse>";
    };
    setenv("TZ", "CST-8", 1);
    site.answer("/parts/record.xml",
                {replaced(sample("/parts/record.xml"), "chatfile=\"chat.xml\"", "")});
    site.answer("/chat", {page("TRUE", chat(-1, "early") + chat(1, "one") + chat(3, "two") +
                                           chat(5, "]]&gt;&lt;/chat&gt;&lt;chat&gt;")),
                          page("true", chat(9, "last") + chat(13, "late"))});
    play("parts");
    ASSERT_TRUE(playToEnd());

    using testing::HasSubstr;
    EXPECT_THAT(viewer.chats, ElementsAre(AllOf(HasSubstr("one"), HasSubstr("two")),
                                          HasSubstr("</chat><chat>]]></ems>"), HasSubstr("last")));
    ASSERT_EQ(site.requests("/chat").size(), 2u);
    site.answer("/chat", {page("true", chat(1, "the same for ever"))});
    viewer = {};
    play("speex");
    player->Stop();
    play("parts");
    ASSERT_TRUE(playToEnd());
    EXPECT_EQ(viewer.chats.size(), 1u);
    EXPECT_EQ(site.requests("/chat").size(), 4u);

    EXPECT_EQ(site.requests("/chat")[1].body,
              R"(<?xml version="1.0" encoding="utf-8"?><chatHistory live="false" confid="r" )"
              R"(userid="8" siteid="7" page="2"/>)");
    unsetenv("TZ");
}

TEST_F(Playback, AHoleInTheMediaIsLeftOutAndAPauseBehindItEnds) {
    std::filesystem::copy(SAMPLE_RECORDS "/parts", folder + "record");
    const auto index = write("record/record.xml",
                             replaced(sample("/parts/record.xml"), R"("8" stoptimestamp="12" dur)",
                                      R"("40" stoptimestamp="44" dur)"));
    player = CreateOfflinePlayer(0, 0, "");
    player->Play(index, &viewer, true, "", "");
    ASSERT_TRUE(KitClock::passUntil([&] { return viewer.position > 41'000; }, 14s));
    player->Pause();
    player->Resume();
    EXPECT_TRUE(KitClock::passUntil([&] { return viewer.stopped; }, 4s));
}

TEST_F(Playback, ADamagedStretchCostsNoMoreThanItself) {
    for (const auto& [record, file] : {std::pair("parts", "/part4.flv"), {"speex", "/media.flv"}}) {
        std::filesystem::copy(SAMPLE_RECORDS "/" + std::string(record), folder + record);
        std::string media = read(record + std::string(file));
        size_t tag = 13;
        while (tag < media.size() / 2) tag += 15 + bigEndian(asBytes(media).subspan(tag + 1, 3));
        // The second time the first tag only names a wrong length.
        for (const std::string& damage : {std::string(5000, '\0'), std::string("\x08\0\1\0", 4)}) {
            write(record + std::string(file),
                  std::string(media).replace(tag, damage.size(), damage));
            site.answer("/" + std::string(record) + file, {read(record + std::string(file))});
            for (const bool online : {false, true}) {
                SCOPED_TRACE(record + std::to_string(damage.size()) + std::to_string(online));
                viewer = {};
                play(record, online);
                ASSERT_TRUE(playToEnd());
                EXPECT_GT(viewer.sound.size() / 32.0, 11'000);
            }
        }
    }
}

TEST_F(Playback, OfThePagesOfOneMomentTheLastIsFetchedReadAndShown) {
    std::string pages;
    for (int id = 10; id < 20'000; ++id)
        pages += R"(<page content="page1.swf?)" + std::to_string(id) + R"(" id=")" +
                 std::to_string(id) + R"(" starttimestamp="1" stoptimestamp="2"/>)";
    pages += R"(<page content="page4.swf" id="9" starttimestamp="1" stoptimestamp="2"/><page )";
    const std::string index = replaced(sample("/parts/record.xml"), "<page ", pages);
    site.answer("/parts/record.xml", {index});
    std::filesystem::copy(SAMPLE_RECORDS "/parts", folder + "parts");
    write("parts/record.xml", index);
    for (const bool online : {true, false}) {
        viewer = {};
        play("parts", online);
        ASSERT_TRUE(playTo(1900));
        EXPECT_THAT(viewer.events, ElementsAre("init 12", "page 0", "page 1000"));
        EXPECT_TRUE(viewer.page == sample("/parts/page4.swf"));
    }
}

TEST_F(Playback, WhereTheLastPageOfAMomentIsLostTheOneBeforeIsShown) {
    const std::string pages = R"(<page content="other.swf" id="9" starttimestamp="1"/>
        <page content="lost.swf" id="10" starttimestamp="1" stoptimestamp="2"/><page )";
    const std::string other = sample("/parts/page4.swf");
    for (const Road& road :
         {Road{"parts", true, {}}, Road{"segments", true, {}}, Road{"parts", false, {}}}) {
        SCOPED_TRACE(testing::PrintToString(road));
        const std::string index = "/" + road.record + "/record.xml";
        site.answer(index, {replaced(sample(index), "<page ", pages)});
        site.answer("/" + road.record + "/other.swf", {other});
        if (!road.online) {
            std::filesystem::copy(SAMPLE_RECORDS "/" + road.record, folder + road.record);
            write(index, replaced(sample(index), "<page ", pages));
            write(road.record + "/other.swf", other);
        }
        viewer = {};
        play(road.record, road.online);
        for (const uint32_t place : {0, 1200}) {
            if (place) player->Seek1(place);
            viewer.position = 0;
            viewer.page = {};
            ASSERT_TRUE(playTo(1700));
            EXPECT_TRUE(viewer.page == other) << place;
        }
    }
}

TEST_F(Playback, PicturesAndSoundHaveTheFormsThatWereAskedFor) {
    const struct {
        int videoType, audioType;
        size_t bitsOfAPixel, bytesOfASecond;
    } cases[] = {{1, 1, 16, 64'000},
                 {2, 2, 32, 88'000},
                 {3, 4, 12, 64'000},
                 {4, 7, 16, 192'000},
                 {5, 99, 12, 32'000}};
    for (const auto& one : cases) {
        SetOfflinePlayEnv(false, one.videoType, 0, one.audioType, true);
        viewer = {};
        play("parts", false);
        ASSERT_TRUE(playTo(2000));
        const auto [width, height] = viewer.sizes.at(0);
        EXPECT_EQ(viewer.pictures.at(0).second.size() * 8, width * height * one.bitsOfAPixel);
        EXPECT_NEAR(viewer.sound.size(), one.bytesOfASecond * 2, one.bytesOfASecond / 10);
        DestroyOfflinePlayer();
        player = nullptr;
    }
}

TEST_F(Playback, ClosedVideoThatIsHandedOutRawIsCaughtUpWith) {
    SetOfflinePlayEnv(false, 255, 0, 0, true);
    play("speex", false);
    ASSERT_TRUE(playTo(1000));
    player->CloseVideo(true);
    viewer.pictures.clear();
    ASSERT_TRUE(playTo(2550));
    EXPECT_THAT(viewer.pictures, IsEmpty());

    player->CloseVideo(false);
    ASSERT_NEAR(viewer.pictures.size(), 6, 1);
    EXPECT_TRUE(viewer.pictures[0].second.starts_with(std::string("\0\0\0\1\x67", 5)));
}

} // namespace
