#pragma once

#include <QString>

/// A link that the service puts on a screen.
struct LXH5url {
    QString name; // what the button says
    QString url;  // opened through the router

    static void fields(auto&& field) {
        field("name", &LXH5url::name);
        field("url", &LXH5url::url);
    }
};
