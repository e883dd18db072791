/*
 * Routes to a web page, given by its address, and to the scanner.
 */
#pragma once

#include <QString>

#include "app/routes/Screens.h"

namespace routes {

struct WebPage {
    QString urlString;
};

struct Scanner {};

} // namespace routes
