// What replays cost, each beside its reference: decoding a record against ffmpeg, the first picture
// after a seek against mpv, a long index against a short one, and memory while a long record plays.

#include <malloc.h>
#include <sys/resource.h>

#include <cstdio>
#include <filesystem>
#include <functional>
#include <thread>

#include "MpvMissing.h"
#include "kit/base/files/WholeFile.h"
#include "kit/base/thread/CThreadManager.h"
#include "kit/replay/ReplayCore.h"
#include "kit/replay/codec/CVmxH264Decoder.h"
#include "kit/replay/codec/IVmxAudioDecoder.h"
#include "kit/replay/local/CDFlvReaderImp.h"
#include "support/kit/KitClock.h"
#include "support/kit/Nginx.h"

namespace {

using std::to_string;

double processorTime(int who, const std::function<void()>& work) {
    const auto now = [who] {
        rusage used{};
        getrusage(who, &used);
        return (used.ru_utime.tv_sec + used.ru_stime.tv_sec) * 1e3 +
               (used.ru_utime.tv_usec + used.ru_stime.tv_usec) / 1e3;
    };
    const double start = now();
    work();
    return now() - start;
}

double wallTime(const std::function<void()>& work) {
    const auto start = KitClock::systemNow();
    work();
    return (KitClock::systemNow() - start) / 1.0ms;
}

void run(const std::string& command) {
    if (std::system(command.c_str()) != 0) std::abort();
}

struct Decoders : IDFlvReaderSink {
    void OnInit(int, const RecordInfo&) override {}
    void OnStop(uint32_t) override {}
    void OnPackage(PackageList packages) override {
        for (const auto& package : packages) {
            const Bytes data = asBytes(package.data);
            DecodedSound sound;
            if (package.type == MediaPackage::Audio) audio->Decode(data, sound);
            if (package.type == MediaPackage::AvcConfiguration) video.SetAVG(data);
            if (package.IsFrame() &&
                video.DecodeFrame(data, package.type == MediaPackage::KeyFrame) == RESULT_OK)
                video.GetPicture();
        }
    }

    std::unique_ptr<IVmxAudioDecoder> audio = CreateAudioDecoder(AudioCodec::Aac, {});
    CVmxH264Decoder video{0};
};

struct Viewer : IOfflinePlayerSink {
    void OnInit(int, bool, uint32_t, std::span<const CDocumentPageInfo>, bool) override {
        open = true;
    }
    void OnVideo(uint32_t time, Bytes) override { shown = time; }
    void OnAudio(uint32_t, Bytes, uint16_t) override {}
    void OnVideoParam(uint32_t, uint32_t, uint32_t, bool) override {}
    void OnPageWithAnimations(uint32_t, Bytes, uint32_t, uint32_t, const std::string&) override {}
    void OnAnimationStep(int) override {}
    void OnAnnotation(uint32_t, const std::string&) override {}
    void OnChat(const std::string&) override {}
    void OnSeek(uint32_t) override {}
    void OnBuffer(bool) override {}
    void OnStop() override {}

    bool open = false;
    uint32_t shown = 0;
};

void decode(const std::string& folder) {
    const double ours = processorTime(RUSAGE_SELF, [&] {
        Decoders decoders;
        const auto reader = CDFlvReaderImp::Create(&decoders, {.file = folder + "long.xml"});
        reader->Start(0, true, true);
    });
    const double theirs = processorTime(RUSAGE_CHILDREN, [&] {
        run("ffmpeg -nostdin -v error -threads 1 -filter_threads 1 -i " + folder +
            "long.flv -pix_fmt rgb24 -ar 16000 -f null -");
    });
    std::printf("decoding 20 minutes: %.0f ms, ffmpeg %.0f ms: %.2f times\n", ours, theirs,
                ours / theirs);
}

void seek(const Nginx& server, IOfflinePlayer& player, const std::string& index,
          const std::string& media) {
    Viewer viewer;
    const auto beatUntil = [](auto condition) {
        for (; !condition(); std::this_thread::sleep_for(10ms)) OPHeartBeat();
    };
    const double ours = wallTime([&] {
        player.Play(server.url(index), &viewer, true, "", "");
        beatUntil([&] { return viewer.open; });
        player.Seek1(95'500);
        beatUntil([&] { return viewer.shown > 0; });
    });
    player.Stop();
    const std::string mpv = "mpv --no-config --really-quiet --vo=null --ao=null ";
    const double theirs =
        wallTime([&] { run(mpv + "--start=95.5 --frames=1 " + server.url(media)); });
    const double idle = wallTime([&] { run(mpv + "--version"); });
    std::printf("opening and a seek, %s: %.0f ms, mpv %.0f ms (of which %.0f to start)\n",
                media.c_str(), ours, theirs, idle);
}

double readIndex(const std::string& path, int minutes) {
    std::string pages, strokes, chats;
    for (int second = 0; second < minutes * 60; ++second) {
        const std::string time = "timestamp=\"" + to_string(second) + "\"";
        if (second % 30 == 0) pages += "<page content=\"p.swf\" start" + time + "/>";
        strokes += "<command type=\"2\" " + time + "><p>1,2</p><p>3,4</p></command>";
        chats += "<chat " + time + "><ems sender=\"a\"><![CDATA[some words]]></ems></chat>";
    }
    writeWholeFile(path, R"(<conf duration="1" flv="a"><module name="document"><document id="1">)" +
                             pages + R"(</document></module><module name="annotation">)" + strokes +
                             R"(</module><module name="chat">)" + chats + "</module>");
    constexpr int rounds = 20;
    return processorTime(RUSAGE_SELF,
                         [&] {
                             for (int round = 0; round < rounds; ++round)
                                 CXmlReader().Init(path, true, true, true);
                         }) /
           rounds;
}

void watchMemory(const Nginx& server, IOfflinePlayer& player) {
    Viewer viewer;
    KitClock::hold();
    player.Play(server.url("/long.xml"), &viewer, true, "", "");
    for (const uint32_t minute : {2, 19}) {
        if (!KitClock::passUntil([&] { return viewer.shown > minute * 60'000; }, 30min))
            std::abort();
        const auto heap = mallinfo2();
        std::printf("memory in minute %u: %zu KiB\n", minute, (heap.uordblks + heap.hblkhd) >> 10);
    }
    player.Stop();
}

} // namespace

int main() {
    if (std::system("command -v mpv >/dev/null") != 0) endWithoutMpv();
    SetOfflinePlayEnv(false, 0, 0, 0, true);
    const Nginx server;
    const std::string folder = server.folder / "";
    std::filesystem::copy(SAMPLE_RECORDS "/lecture", folder,
                          std::filesystem::copy_options::recursive);
    run("ffmpeg -nostdin -v error -stream_loop 9 -i " + folder + "media.flv -c copy " + folder +
        "long.flv");
    writeWholeFile(folder + "long.xml", R"(<conf duration="1200" flv="long.flv" audiocodec="10">)");

    decode(folder);
    IOfflinePlayer& player = *CreateOnlinePlayer(0, 0, folder + "cache", "");
    seek(server, player, "/record.xml", "/hls/record.m3u8");
    seek(server, player, "/long.xml", "/long.flv");
    const double brief = readIndex(folder + "index.xml", 24);
    const double lengthy = readIndex(folder + "index.xml", 240);
    std::printf("index of 24 minutes: %.2f ms, of four hours %.2f ms: %.1f times\n", brief, lengthy,
                lengthy / brief);
    watchMemory(server, player);
    DestroyOfflinePlayer();
    CThreadManager::Shutdown();
}
