/*
 * Registers the scanning page and the web page under their names; a web page made without
 * "urlString" gets an empty address.
 */
#include "app/AppScreens.h"

#include "app/LXScanCodeViewController.h"
#include "app/LXWebViewController.h"
#include "app/Screens.h"

void addAppScreens() {
    screens::add("LXScanCodeViewController",
                 [](const auto&) { return std::make_shared<LXScanCodeViewController>(); });
    screens::add("LXWebViewController", [](const QVariantMap& fields) {
        return std::make_shared<LXWebViewController>(fields["urlString"].toString());
    });
}
