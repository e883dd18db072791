#pragma once

#include <QString>

#include "api/client/Mapper.h"

/// A link that the service puts on a screen.
struct LXH5url {
    QString name; // what the button says
    QString url;  // opened through the router

    static void fields(auto& m, auto&& field) { field(NAMED(name, url)); }
};
