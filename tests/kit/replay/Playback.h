#pragma once

#include <cmath>

#include "kit/base/core/Bytes.h"
#include "kit/replay/ReplayTest.h"

using Texts = std::vector<std::string>;

struct Viewer : IOfflinePlayerSink {
    void OnInit(int result, bool, uint32_t length, std::span<const CDocumentPageInfo> index,
                bool) override {
        pages.assign(index.begin(), index.end());
        note("init", result ? -result : std::lround(length / 1000.0));
    }
    void OnAudio(uint32_t time, Bytes data, uint16_t) override {
        sound += asText(data);
        position = time;
        happened("audio");
    }
    void OnVideo(uint32_t time, Bytes data) override {
        pictures.emplace_back(time, asText(data));
        happened("video");
    }
    void OnVideoParam(uint32_t, uint32_t height, uint32_t width, bool) override {
        sizes.emplace_back(width, height);
        happened("size");
    }
    void OnPageWithAnimations(uint32_t time, Bytes data, uint32_t, uint32_t,
                              const std::string& file) override {
        page = asText(data);
        animations = file;
        note("page", time);
    }
    void OnAnimationStep(int step) override { note("step", step); }
    void OnAnnotation(uint32_t time, const std::string&) override { note("annotation", time); }
    void OnChat(const std::string& xml) override {
        chats.push_back(xml);
        happened("chat");
    }
    void OnSeek(uint32_t time) override {
        landing = time;
        events.clear();
        pictures.clear();
        happened("seek");
    }
    void OnBuffer(bool on) override {
        buffering = on;
        happened("buffer");
    }
    void OnStop() override {
        stopped = true;
        happened("stop");
    }

    void note(const std::string& kind, long value) {
        events.push_back(kind + " " + std::to_string(value));
        happened(kind);
    }
    void happened(const std::string& kind) {
        ++calls;
        if (kind == trigger) std::exchange(trigger, {}), reaction();
    }

    Texts events, chats;
    std::vector<CDocumentPageInfo> pages;
    std::vector<std::pair<uint32_t, std::string>> pictures;
    std::vector<std::pair<int, int>> sizes;
    std::string sound, page, animations, trigger;
    std::function<void()> reaction;
    uint32_t position = 0, landing = 0;
    int calls = 0;
    bool buffering = false, stopped = false;
};

class Playback : public ReplayTest {
protected:
    ~Playback() override { DestroyOfflinePlayer(); }

    int play(const std::string& record, bool online = true) {
        if (!player) player = CreateOnlinePlayer(7, 8, folder + "cache", site.url("/chat"));
        const std::string index = "/" + record + "/record.xml";
        if (!online && fileSize(folder + index) == 0)
            std::filesystem::copy(SAMPLE_RECORDS "/" + record, folder + record);
        return player->Play(online ? site.url(index) : folder + index, &viewer, true, "r", "");
    }
    bool playTo(uint32_t time) {
        return KitClock::passUntil([&] { return viewer.position >= time; }, 120s);
    }
    bool playToEnd() {
        return KitClock::passUntil([&] { return viewer.stopped; }, 120s);
    }

    Viewer viewer;
    IOfflinePlayer* player = nullptr;
};
