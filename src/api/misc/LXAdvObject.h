#pragma once

#include <QString>

/// An advertisement.
struct LXAdvObject {
    QString adsid;
    QString title;
    QString pic;
    QString url;   // opened when it is tapped
    QString times; // seconds that it is shown at launch

    static void fields(auto&& field) {
        field("id", &LXAdvObject::adsid);
        field("title", &LXAdvObject::title);
        field("pic", &LXAdvObject::pic);
        field("url", &LXAdvObject::url);
        field("times", &LXAdvObject::times);
    }
};
