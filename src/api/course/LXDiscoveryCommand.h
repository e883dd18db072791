/*
 * Fetches the entries of the discovery list, each with a name, an introduction, an icon and a
 * link. The request has no method of its own for setting input, and the whole "res" of the answer
 * goes into one optional.
 */
#pragma once

#include "api/client/LXBaseCommand.h"

struct LXDiscoveryItem {
    QString name;
    QString iconurl;
    QString targeturl;
    QString intro;

    static void fields(auto& m, auto&& field) {
        field(NAMED(name, intro));
        // The service's keys differ from the members here, so they are written out instead of
        // going through NAMED.
        field("icon", m.iconurl);
        field("url", m.targeturl);
    }
};

struct LXDiscoveryData {
    QList<LXDiscoveryItem> listArray;
    // These are only stored; the command has no method that asks for a further page.
    int psize = 0;
    int skip = 0;
    int total = 0;

    static void fields(auto& m, auto&& field) {
        field("list", m.listArray);
        field(NAMED(psize, skip, total));
    }
};

struct LXDiscoveryCommand_output : LXBaseCommand_output {
    std::optional<LXDiscoveryData> discoveryData;

    static void fields(auto& m, auto&& field) { field("res", m.discoveryData); }
};

using LXDiscoveryCommand_input = LXBaseCommand_input;

/// What there is to discover. Sent with startGetWithComplete().
class LXDiscoveryCommand : public LXCommand<LXDiscoveryCommand_input, LXDiscoveryCommand_output> {
public:
    LXDiscoveryCommand() : LXCommand("/course/find/list") {}
};
