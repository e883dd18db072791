#pragma once

#include <array>
#include <atomic>
#include <map>
#include <sstream>

#include "kit/conference/hongbao/IHongBao.h"
#include "kit/media/MediaEngines.h"
#include "kit/room/Routine.h"
#include "kit/room/doc/KtDocument.h"
#include "kit/room/events/IChatEvent.h"
#include "kit/room/events/IDocEvent.h"
#include "kit/room/events/IHongbaoEvent.h"
#include "kit/room/events/ILodEvent.h"
#include "kit/room/events/IVideoEvent.h"
#include "kit/room/lod/LodItem.h"
#include "support/kit/HandSound.h"

/// Somebody with a routine, a camera and sound devices of his own, who notes what he is told.
struct Attendee : IRoomEvent, IChatEvent, IDocEvent, IVideoEvent, ILodEvent, IHongbaoEvent {
    Attendee() {
        routine->SetRoomEvent(this);
        routine->SetChatEvent(this);
        routine->SetDocEvent(this);
        routine->SetVideoEvent(this);
        routine->SetLodEvent(this);
        routine->SetHongbaoEvent(this);
    }

    IRoutine* operator->() const { return routine.get(); }
    /// What was noted since the last time.
    std::vector<std::string> news() { return std::exchange(events, {}); }

    void OnRoomConnect(bool launched) override { note("connect", launched); }
    void OnUpgrade(const std::string& url) override { note("upgrade", url); }
    void OnRoomJoin(int result, UserId me, bool failover) override {
        note("join", result, me, failover);
    }
    void OnRoomLeave(RoomLeaveReason reason) override { note("leave", reason); }
    void OnRoomReconnecting() override { note("reconnecting"); }
    void OnRoomStatus(STATE state) override { note("status", +state); }
    void OnRoomRecordStatus(STATE state) override { note("record", +state); }
    void OnRoomLock(bool locked) override { note("lock", locked); }
    void OnRoomData(const std::string& key, int64_t value) override { note("data", key, value); }
    void OnRoomWebLayoutChange(int layout) override { webLayout = layout; }
    void OnUserJoin(const UserInfo& user) override { note("user", user.name); }
    void OnUserLeave(UserId user) override { note("gone", user); }
    void OnHandUp(UserId user, const std::string&) override { note("hand up", user); }
    void OnHandDown(UserId user) override { note("hand down", user); }
    void OnBroadcastMessage(const std::string& text) override { note("notice", text); }
    void OnRollcall(int seconds) override { note("roll call", seconds); }
    void OnRollcallAck(UserId user) override { note("present", user); }
    void OnRoomSendLog() override { note("send log"); }
    void OnChatEnabled(bool enabled) override { note("chat", enabled); }

    int OnSettingQueryString(const std::string& key, std::string& value) override {
        value = settings[key];
        return 1;
    }
    int OnSettingSaveString(const std::string& key, const std::string& value) override {
        settings[key] = value;
        return 0;
    }
    int OnSettingSaveNumber(const std::string& key, int value) override {
        return OnSettingSaveString(key, std::to_string(value));
    }

    void OnDocOpen(const KtDocument& document) override { note("open", document.name); }
    void OnDocClose(uint32_t) override { note("close"); }
    void OnDocGotoPage(uint32_t, uint32_t page, int step) override { note("page", page, step); }
    void OnDocPageReady(uint32_t, const KtPage& page) override { note("ready", *page.bytes); }
    void OnDocSavedOnServer(uint32_t, bool saved, bool bySelf) override {
        note("saved", saved, bySelf);
    }
    void OnDocAnnoAdd(uint32_t, uint32_t, const KtAnnoBase& anno) override {
        note("anno", anno.kind);
    }
    void OnDocAnnoRemove(uint32_t, uint32_t, int64_t id) override { note(id ? "erased" : "wiped"); }

    void OnVideoUserJoin(const UserInfo& user) override { note("video", user.id); }
    void OnVideoUserQuit(UserId user) override { note("video gone", user); }
    void OnVideoActive(const UserInfo& user, bool active) override {
        note("main", user.id, active);
    }
    void OnVideoSyncChanged(bool on, const std::vector<UserId>& users) override {
        note("sync", on, users.size());
    }
    void OnRenderVideo(UserId user, const VideoRenderFormat& format,
                       std::span<const uint8_t> picture) override {
        seenShades[toNumber(user) % seenShades.size()] = picture[0];
        seenWidth = format.width;
    }
    int OnGetCaptureDeviceCount() override { return 1; }
    bool OnGetCaptureDevice(int, std::string& name, std::string& id) override {
        name = id = "front";
        return true;
    }
    bool OnStartCapture(IVideoDataSink* sink, const std::string&, int width, int height,
                        int frameRate) override {
        camera = sink;
        note("camera", width, height, frameRate);
        return true;
    }
    bool OnStopCapture() override {
        camera = nullptr;
        return true;
    }

    void OnLodReady(bool ready) override { entries += ready; }
    void OnLodPlay(const LodItem& item) override { note("play", item.name); }
    void OnLodSkip(const LodItem& item) override { note("skip", item.position); }
    void OnLodPause(const LodItem& item) override { note("pause", item.position); }
    void OnLodStop(const LodItem& item) override { note("stop", item.name); }

    void OnHongbaoCreated(const HongbaoInfo& packet) override {
        note("packet", packet.userName, packet.comment);
    }
    void OnGrabHongbao(bool ok, const std::string&, uint32_t sum) override {
        note("grabbed", ok, sum);
    }
    void OnQueryHongbaoList(const std::vector<HongbaoInfo>& packets) override {
        for (const auto& packet : packets) note("listed", packet.userId, packet.comment, packet.id);
    }
    void OnQueryHongbaoGrabLog(const std::string& id,
                               const std::vector<HongbaoGrabInfo>& grabs) override {
        for (const auto& grab : grabs) note("grabbed by", grab.userId, id);
    }
    void OnQuerySelfGrabList(const std::vector<HongbaoGrabInfo>& grabs) override {
        note("own grabs", grabs.size());
    }

    std::vector<std::string> events;
    std::function<void(const std::string&)> onEvent; // from inside the routine's call
    std::map<std::string, std::string> settings;
    int entries = 0; // how often the last module of a join got ready
    int webLayout = -1;
    IVideoDataSink* camera = nullptr; // while it runs
    std::atomic<int> seenWidth{0};
    std::array<std::atomic<int>, 4> seenShades{}; // by user

    HandSound sound;
    RoutinePtr routine = CreateRoutine(
        {.audio = [this] { return CreateAudioEngine(sound); }, .video = CreateVideoEngine});

private:
    static uint64_t shown(UserId user) { return toNumber(user); }
    static const auto& shown(const auto& value) { return value; }

    void note(const char* what, const auto&... values) {
        std::ostringstream text;
        text << what;
        ((text << ' ' << shown(values)), ...);
        events.push_back(text.str());
        if (onEvent) onEvent(text.str());
    }
};
