#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

/// A media file that the server holds.
struct LodSource {
    std::string url;
    std::string name;
    std::string desc;
    int codecType = 0;
};

/// Another class, to be played into this one.
struct RelaySource {
    std::string confId;
    std::string siteId;
    std::string name;
    std::string serviceType;
    int codecType = 0;
};

/// Values of the application's own, which take the place of those that the site sends.
struct ConfigOverride {
    bool telMeeting = false;
    bool recordAutoMode1 = false;
    uint32_t videoMaxWidth = 0;
    uint32_t videoMaxHeight = 0;
    uint32_t videoMaxFps = 0;
    uint8_t videoAutoFps = 0;
    uint32_t ftMaxCount = 0;
    uint32_t ftMaxSize = 0;
};

/// What the site has set for the class, by the elements of its XML.
struct ConferenceSettings {
    enum class AutoRecord { Off, OnJoin, OnPublish };

    std::string chatIcon;
    bool fakeUser = false;
    std::string leavingAction; // a page to be shown before leaving

    struct {
        bool enable = false;
        std::string mediaUrl;
    } music;
    struct {
        int begin = 0;
        int end = 0;
        int endAlertTimes = 0;
        int endAlertInterval = 0;
    } time;
    struct {
        bool enable = false;
        std::string xml;
        std::string number;
        std::string password;
        std::string url;
    } telMeeting;
    struct {
        bool enable = false;
        int delay = 0;
    } ipad;
    struct {
        bool enable = false;
        int maxCount = 0;
        std::map<std::string, std::string> saved; // on the server, by id
    } doc;
    struct {
        bool enable = false;
        int codec = 0;
    } audio;
    struct Video {
        bool enable = false;
        int maxCount = 4;
        int algorithm = 0;
        uint16_t maxFps = 0;
        uint16_t maxWidth = 0;
        uint16_t maxHeight = 0;
        uint8_t autoFps = 0;
        int logoWidth = 0;
        int logoHeight = 0;
        std::string logoUrl;
    } video;
    struct {
        bool enable = false;
        int minInterval = 0;
        std::string pushUrl;
    } qa;
    struct {
        bool enable = false;
        std::vector<std::string> templates; // their addresses
    } vote;
    struct {
        bool enable = false;
        AutoRecord autoMode = AutoRecord::Off;
        bool stopActionEnable = false;
        std::string stopAction;
    } record;
    struct {
        bool enable = false;
        int longDelay = 0;
        bool startOnJoin = false;
        bool immediateTextcast = false;
    } broadcast;
    struct {
        bool enable = false;
        bool disableAttendeePrivate = false;
    } chat;
    struct {
        bool enable = false;
        std::vector<LodSource> sources;
        std::vector<RelaySource> relays;
    } lod;
    struct {
        bool enable = false;
        bool doubleStream = false;
        int maxFps = 3;
        bool autoScale = false;
    } as;
    struct {
        bool enable = false;
        uint16_t maxCount = 0;
        uint32_t maxSize = 0;
    } ft;
    struct {
        bool enable = false;
        std::string urlListApi;
    } cobrowse;
    struct {
        bool enable = false;
        std::string api;
    } hongbao;
};
