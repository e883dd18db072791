#pragma once

#include <QString>

#include "app/routes/Screens.h"

namespace routes {

struct WebPage {
    static constexpr auto screen = "LXWebViewController";
    QString urlString;
};

struct Scanner {
    static constexpr auto screen = "LXScanCodeViewController";
};

} // namespace routes
