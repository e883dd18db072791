#pragma once

#include "api/client/LXBaseCommand.h"

struct LXDiscoveryItem {
    QString name;
    QString iconurl;
    QString targeturl;
    QString intro;

    static void fields(auto&& field) {
        field("name", &LXDiscoveryItem::name);
        field("icon", &LXDiscoveryItem::iconurl);
        field("url", &LXDiscoveryItem::targeturl);
        field("intro", &LXDiscoveryItem::intro);
    }
};

struct LXDiscoveryData {
    QList<LXDiscoveryItem> listArray;
    int psize = 0;
    int skip = 0;
    int total = 0;

    static void fields(auto&& field) {
        field("list", &LXDiscoveryData::listArray);
        field("psize", &LXDiscoveryData::psize);
        field("skip", &LXDiscoveryData::skip);
        field("total", &LXDiscoveryData::total);
    }
};

struct LXDiscoveryCommand_output : LXBaseCommand_output {
    std::optional<LXDiscoveryData> discoveryData;

    static void fields(auto&& field) { field("res", &LXDiscoveryCommand_output::discoveryData); }
};

using LXDiscoveryCommand_input = LXBaseCommand_input;

/// What there is to discover. Sent with startGetWithComplete().
class LXDiscoveryCommand : public LXCommand<LXDiscoveryCommand_input, LXDiscoveryCommand_output> {
public:
    LXDiscoveryCommand() : LXCommand("/course/find/list") {}
};
