#pragma once

#include "kit/replay-facade/player/VodChat.h"

/// A document of a record, with the moments at which its pages are shown.
struct VodDocInfo {
    struct Page {
        QString title;
        quint32 timestamp = 0;
    };
    QString docName;
    std::vector<Page> pages;
};

/// What a screen hears of a replay. Times are milliseconds from the record's start. Every call
/// comes on the main thread, and may use or destroy the player.
class VodPlayDelegate {
public:
    /// The record is open and plays, or with a result other than 0 can't be played. The latter may
    /// follow the former, when the service turns out to have none of the media.
    virtual void onInit(int /*result*/, bool /*haveVideo*/, int /*duration*/,
                        const std::vector<VodDocInfo>&) {}
    virtual void onVideoStart() {} // the first picture, also of a new size
    virtual void onPosition(int /*position*/) {}
    virtual void onPage(int /*timestamp*/) {}
    virtual void onSeek(int /*landing*/) {}
    virtual void onAudioLevel(int /*level*/) {}
    virtual void OnBuffer(bool /*buffering*/) {}
    virtual void OnChat(const std::vector<VodChatInfo>&) {}
    virtual void onStop() {} // the record has ended

    // The answers to the player's history requests
    virtual void vodRecChatList(const std::vector<VodChatEntry>&, bool /*more*/, int /*page*/) {}
    virtual void vodRecQaList(const std::vector<VodQaEntry>&, bool /*more*/, int /*page*/) {}
    virtual void vodRecListFailed() {}

protected:
    ~VodPlayDelegate() = default;
};
