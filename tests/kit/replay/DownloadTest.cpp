#include <sys/resource.h>

#include <csignal>
#include <cstring>

#include "kit/replay/ReplayTest.h"
#include "kit/replay/net/Loader.h"

namespace {

using testing::ElementsAre;

class Loading : public ReplayTest, public ILoaderSink {
protected:
    void OnFile(Fetched what, const std::string&, Loader&) override { last = what; }

    Fetched get(const std::string& path) {
        Loader loader(*this);
        last.reset();
        loader.Want({{site.url(path), folder + "a/b/file"}});
        const auto start = steadyNow();
        EXPECT_TRUE(KitClock::passUntil(
            [&] { return last && (last == Fetched::Whole || isLost(*last)); }, 200s));
        seconds = (steadyNow() - start) / 1s;
        return last.value_or(Fetched::Nothing);
    }
    std::vector<uint64_t> askedFrom(const std::string& path) {
        std::vector<uint64_t> places;
        for (const auto& request : site.requests(path)) places.push_back(request.from);
        return places;
    }

    std::optional<Fetched> last;
    int64_t seconds = 0; // that it took
};

TEST_F(Loading, TheFileHoldsEachByteOnceWhateverTheServerDoes) {
    const std::string whole = sample("/speex/media.flv");
    const struct {
        size_t had;
        RecordSite::Trouble trouble;
        std::vector<uint64_t> askedFrom;
    } cases[] = {{0, {.noLength = true}, {0}},
                 {1000, {.cutAt = 500, .times = 2}, {1000, 1500, 2000}},
                 {1000, {.ignoresRanges = true}, {1000}},
                 {1000, {.refusesRanges = true}, {1000, 0}},
                 {0, {.stallAt = 40'000, .times = 1}, {0, 40'000}},
                 {1000, {.status = 503, .times = 2}, {1000, 1000, 1000}},
                 {whole.size(), {}, {whole.size(), 0}}};
    for (const auto& one : cases) {
        const std::string path = "/" + std::to_string(&one - cases);
        site.answer(path, {whole});
        site.trouble(path, one.trouble);
        write("a/b/file", whole.substr(0, one.had));
        EXPECT_EQ(get(path), Fetched::Whole) << path;
        EXPECT_TRUE(read("a/b/file") == whole) << path;
        EXPECT_EQ(askedFrom(path), one.askedFrom) << path;
    }
}

TEST_F(Loading, WhatWasPublishedAnewMeanwhileComesWholeWhateverTheServerSaysOfVersions) {
    const std::string anew(2000, '\2');
    for (const RecordSite::Trouble& says :
         {RecordSite::Trouble{}, {.noDate = true}, {.noVersion = true}}) {
        auto trouble = says;
        trouble.cutAt = 700;
        site.answer("/file", {std::string(3000, '\1'), anew});
        site.trouble("/file", trouble);
        EXPECT_EQ(get("/file"), Fetched::Whole);
        EXPECT_TRUE(read("a/b/file") == anew) << says.noDate << says.noVersion;
        std::filesystem::remove_all(folder + "a");
    }
}

TEST_F(Loading, ALoginPageOfTheNetworkOrAnEmptyAnswerTouchesNothing) {
    const std::string xml = "\xEF\xBB\xBF<?xml version='1.0'?><!-- <html> --><module>&lt;html>";
    for (const std::string& whole : {sample("/speex/media.flv"), xml + std::string(5000, ' ')}) {
        for (const char* page :
             {"\r\n<script>location = '//login.example'</script>",
              "<?xml version='1.0'?><!DOCTYPE html><html></html>",
              "<!-- Portal --><HTML><p>Sign in</HTML>", "\xEF\xBB\xBF<center>503</center>", "",
              R"({"code":503})", "\x1F\x8B\x08 a page that came compressed"}) {
            const std::string path = "/" + std::to_string(whole.size() + std::strlen(page));
            site.answer(path, {whole, page, page, whole});
            site.trouble(path, {.cutAt = 4000, .times = 1});
            EXPECT_EQ(get(path), Fetched::Whole);
            EXPECT_TRUE(read("a/b/file") == whole) << page;
            // A page is shorter than what was here, so it was asked for from its start.
            EXPECT_THAT(askedFrom(path), ElementsAre(0, 4000, 0, 4000));
            std::filesystem::remove_all(folder + "a");
        }
    }
}

TEST_F(Loading, ForgettingWhatHasNoPathRemovesNoFileOfAStranger) {
    std::filesystem::current_path(folder);
    write(".version", "1.0");
    Loader(*this).Forget("");
    EXPECT_EQ(read(".version"), "1.0");
}

TEST_F(Loading, ASilentConnectionHoldsUpOnlyItsOwnFile) {
    site.trouble("/parts/page1.swf", {.stallAt = 100, .times = 1});
    Loader loader(*this);
    const auto file = [this](const std::string& name) {
        return RemoteFile{site.url("/parts/" + name), folder + name};
    };
    loader.Want({file("page1.swf"), file("page3.swf"), file("page4.swf")});
    KitClock::pass(1s);
    loader.Want({file("page4.swf"), file("page1.swf"), file("page3.swf")});
    KitClock::settle();
    EXPECT_TRUE(loader.IsSettled(folder + "page4.swf")) << "the most urgent is asked for at once";
}

TEST_F(Loading, AConnectionThatOftenFallsSilentCostsTheSameEachTime) {
    site.answer("/film", {std::string(1'200'000, '\0')});
    site.trouble("/film", {.stallAt = 100'000});
    EXPECT_EQ(get("/film"), Fetched::Whole);
    EXPECT_LE(seconds, 130);
}

TEST_F(Loading, AServiceWithNothingToGiveIsAskedTwiceASecondAndGivesWhatItCan) {
    std::vector<std::string> names;
    std::vector<RemoteFile> files;
    for (int i = 0; i < 60; ++i) {
        names.push_back("/" + std::to_string(i));
        site.answer(names.back(), {std::string("\0", 1)});
        files.push_back({site.url(names.back()), folder + names.back()});
    }
    const auto requests = [&] {
        size_t count = 0;
        for (const auto& name : names) count += askedFrom(name).size();
        return count;
    };
    for (const RecordSite::Trouble& trouble :
         {RecordSite::Trouble{.status = 503}, {.status = 403}, {.cutAt = 0}}) {
        Loader loader(*this);
        const auto settled = [&] {
            return std::ranges::count_if(files,
                                         [&](auto& file) { return loader.IsSettled(file.path); });
        };
        for (const auto& name : names) site.trouble(name, trouble);
        const size_t before = requests();
        loader.Want(files);
        KitClock::pass(9500ms);
        EXPECT_EQ(requests() - before, 20u);
        EXPECT_EQ(settled(), 0);

        for (const auto& name : names)
            if (name > "/1") site.trouble(name, {});
        KitClock::pass(4s);
        EXPECT_EQ(settled(), 58) << "the first two hold up the others";
        for (const auto& file : files) loader.Forget(file.path);
    }
}

TEST_F(Loading, OnlyTheServicesOwnWordOrALastingRefusalSaysThatAFileIsMissing) {
    const struct {
        RecordSite::Trouble trouble;
        Fetched end;
        int seconds;
    } cases[] = {{{.status = 404}, Fetched::Missing, 0},
                 {{.status = 410}, Fetched::Missing, 0},
                 {{.noLength = true, .cutAt = 0}, Fetched::Missing, 11},
                 {{.status = 403}, Fetched::Refused, 11},
                 {{.status = 403, .times = 10}, Fetched::Whole, 10},
                 {{.status = 503, .times = 100}, Fetched::Whole, 100}};
    site.answer("/file", {std::string("\0", 1)});
    for (const auto& one : cases) {
        SCOPED_TRACE(one.trouble.status);
        site.trouble("/file", one.trouble);
        EXPECT_EQ(get("/file"), one.end);
        EXPECT_EQ(seconds, one.seconds);
        EXPECT_EQ(read("a/b/file") == "(missing)", one.end != Fetched::Whole);
    }
}

class Download : public ReplayTest, public IDownloadSink {
protected:
    void OnStatus(const std::string&, int status) override {
        statuses.push_back(status);
        if (status != Started) DestroyRecordDownload(nullptr);
    }
    void OnProcess(const std::string&, int now) override { percent = now; }

    /// Starts as a new run of the application would, and waits for the first report.
    void download(const std::string& record) {
        DestroyRecordDownload(nullptr);
        statuses.clear();
        ASSERT_EQ(CreateRecordDownload(1, 2, "", "", site.url("/chat"))
                      ->Downlod(site.url("/" + record + "/record.xml"), folder + "r/record.xml",
                                "id", this),
                  RESULT_OK);
        KitClock::pass(5100ms);
    }

    void expectWhole(const std::string& record) {
        EXPECT_THAT(statuses, ElementsAre(Started, Finished));
        int files = 0;
        for (const auto& file : std::filesystem::directory_iterator(SAMPLE_RECORDS "/" + record)) {
            if (file.is_directory()) continue;
            const std::string name = file.path().filename();
            EXPECT_TRUE(read("r/" + name) == sample("/" + record + "/" + name)) << name;
            ++files;
        }
        EXPECT_EQ(std::ranges::distance(std::filesystem::directory_iterator(folder + "r")), files);
    }

    std::vector<int> statuses;
    int percent = -1;
};

TEST_F(Download, GoesOnWhereItWasStopped) {
    site.trouble("/parts/part4.flv", {.stallAt = 2000, .times = 1});
    download("parts");
    EXPECT_EQ(percent, 67);
    EXPECT_EQ(read("r/record.xml"), "(missing)");
    EXPECT_TRUE(read("r/.downloadinfo.lst").starts_with(std::string("\x09\0part4.flv", 11)));

    download("parts");
    expectWhole("parts");
    EXPECT_EQ(site.requests("/parts/part4.flv").back().from, 2000u);
    EXPECT_EQ(site.requests("/parts/page1.swf").size(), 1u);

    download("parts");
    expectWhole("parts");
    EXPECT_EQ(site.requests("/parts/record.xml").size(), 1u);
}

TEST_F(Download, SaysHowFarItIsAlsoWhileTheNetworkWantsALogin) {
    const std::string media = sample("/speex/media.flv");
    site.answer("/speex/media.flv", {media, "<html>Sign in</html>"});
    site.trouble("/speex/media.flv", {.cutAt = media.size() / 2, .times = 1});
    download("speex");
    EXPECT_NEAR(percent, 50, 1);
}

TEST_F(Download, BeginsAnewWhenTheRecordWasPublishedAnewMeanwhile) {
    site.trouble("/parts/page1.swf", {.stallAt = 2000, .times = 1});
    download("parts");
    EXPECT_TRUE(read("r/anno.xml") == sample("/parts/anno.xml"));
    const std::string media = sample("/speex/media.flv");
    const std::pair<std::string, std::string> files[] = {
        {"part0.flv", media},       {"part4.flv", media},       {"part8.flv", media},
        {"anno.xml", "<module> a"}, {"chat.xml", "<module> c"}, {"page1.swf", "another\1"}};
    for (const auto& [name, anew] : files) site.answer("/parts/" + name, {anew});
    download("parts");
    EXPECT_THAT(statuses, ElementsAre(Started, Finished));
    for (const auto& [name, anew] : files) EXPECT_TRUE(read("r/" + name) == anew) << name;
    EXPECT_EQ(site.requests("/parts/record.xml").size(), 2u);
}

TEST_F(Download, WhatAKilledProcessLeftIsNeverTakenForTheRecord) {
    const std::string index = sample("/speex/record.xml");
    const std::pair<std::string, std::string> leftovers[] = {
        {"", ""}, {index.substr(0, index.find("<module")), ""}, {index, ""}, {index, "\x40"}};
    for (const auto& [indexSoFar, list] : leftovers) {
        std::filesystem::remove_all(folder + "r");
        write("r/record.xml.xml", indexSoFar);
        if (!list.empty()) write("r/.downloadinfo.lst", list);
        download("speex");
        expectWhole("speex");
    }
}

TEST_F(Download, FailsWithoutOneOfItsMediaFiles) {
    for (const char* file : {"/parts/record.xml", "/parts/part4.flv", "/parts/part8.flv"}) {
        site.trouble(file, {.status = 404, .times = 1});
        download("parts");
        EXPECT_THAT(statuses, ElementsAre(Failed)) << file;
        EXPECT_EQ(read("r/record.xml"), "(missing)");
    }
    download("parts");
    expectWhole("parts");
}

TEST_F(Download, FailsWhenWhatComesCannotBePlayed) {
    site.answer("/speex/record.xml",
                {R"(<conf duration="9" ver="2">)", sample("/speex/record.xml")});
    site.answer("/speex/media.flv", {"GIF89a\1", sample("/speex/media.flv")});
    for (int attempt = 0; attempt < 2; ++attempt) {
        download("speex");
        EXPECT_THAT(statuses, ElementsAre(Failed)) << attempt;
    }
    download("speex");
    expectWhole("speex");
}

TEST_F(Download, WaitsForASlideWhoseServerIsBusyOrBehindALoginButNotForEver) {
    site.trouble("/parts/page1.swf", {.status = 503, .times = 3});
    site.answer("/parts/page3.swf", {"<html>Sign in</html>", sample("/parts/page3.swf")});
    download("parts");
    expectWhole("parts");

    std::filesystem::remove_all(folder + "r");
    site.trouble("/parts/page1.swf", {.status = 500});
    site.answer("/parts/page3.swf", {"<html>This site answers so for what it hasn't got</html>"});
    download("parts");
    EXPECT_EQ(percent, 99);
    KitClock::pass(125s);
    EXPECT_THAT(statuses, ElementsAre(Started, Finished));
    EXPECT_EQ(read("r/page1.swf"), "(missing)");
    EXPECT_EQ(read("r/page3.swf"), "(missing)");
}

TEST_F(Download, GoesOnAsLongAsABusyServiceGivesSomething) {
    const size_t part = sample("/speex/media.flv").size() / 130;
    site.trouble("/speex/media.flv", {.busyBetween = true, .cutAt = part});
    download("speex");
    KitClock::pass(140s);
    expectWhole("speex");
}

TEST_F(Download, FailsOnAFullDisk) {
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full{50'000, before.rlim_max};
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    download("speex");
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_THAT(statuses, ElementsAre(Failed));
    download("speex");
    expectWhole("speex");
}

TEST_F(Download, FollowsAnotherIndexKeepsToItsFolderAndWaitsForTheChat) {
    site.answer("/odd/record.xml", {R"(<conf normal="new/index.xml">)"});
    site.answer("/odd/new/index.xml",
                {R"(<conf duration="9" starttime="2026-03-05 19:00:00" flv="m.flv"
        livetextfile="said.txt">
        <module name="document"><document id="1"><page content="../evil"/>
        <page content="a/b/1.png"/></document></module>)"});
    site.answer("/odd/new/m.flv", {sample("/speex/media.flv")});
    site.answer("/odd/new/said.txt", {"words"});
    for (const char* name : {"../evil", "a/b/1.png"})
        site.answer(std::string("/odd/new/") + name, {"\x89PNG\x1A"});
    site.answer("/chat", {"<chatHistoryResponse/>"});
    site.trouble("/chat", {.stallAt = 1});
    download("odd");
    EXPECT_EQ(percent, 99);
    KitClock::pass(65s);
    EXPECT_THAT(statuses, ElementsAre(Started, Finished));
    EXPECT_EQ(read("r/a/b/1.png.1"), "\x89PNG\x1A");
    EXPECT_EQ(read("r/said.txt"), "words");
    EXPECT_EQ(read("evil"), "(missing)");
}

} // namespace
