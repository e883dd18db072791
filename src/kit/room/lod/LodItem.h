#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "kit/conference/messages/Ids.h"

struct LodSource;
struct RelaySource;

enum LodType : int {
    LOD_LOCAL = 1,  // a file of one participant's
    LOD_SERVER = 2, // a file that the server holds
    LOD_RELAY = 3   // another class
};

/// Something that can be played into the class. Times are in milliseconds.
struct LodItem {
    LodType type = LOD_SERVER;
    std::string id;
    std::string name;
    uint32_t loopCount = 1;
    uint32_t totalTimeStamp = 0;
    uint32_t position = 0;
};

/// How local files are to be played.
struct LodMediaSettings {
    int width = 320;
    int height = 240;
    int fps = 15;
    bool mediaFlag = false;

    bool operator==(const LodMediaSettings&) const = default;
};

/// What an item's id says: its parts stand there with "*" between them.
struct LodId {
    LodType type = LOD_SERVER;
    UserId owner{}; // all bits set for what the site names
    std::string name;
    std::string url; // empty for a relay
};

LodId ParseLodId(std::string_view id);
std::string makeLodId(UserId owner, const std::string& name, const std::string& url); // local
std::string makeLodId(const LodSource& source);
std::string makeLodId(const RelaySource& source);
