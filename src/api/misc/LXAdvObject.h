#pragma once

#include <QString>

#include "api/client/Mapper.h"

/// An advertisement.
struct LXAdvObject {
    QString adsid;
    QString title;
    QString pic;
    QString url;   // opened when it is tapped
    QString times; // seconds that it is shown at launch

    static void fields(auto& m, auto&& field) {
        field("id", m.adsid);
        field(NAMED(title, pic, url, times));
    }
};
