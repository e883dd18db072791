#include "app/AppScreens.h"

#include "app/LXWebViewController.h"
#include "app/Screens.h"

void addAppScreens() {
    screens::add("LXWebViewController", [](const QVariantMap& fields) {
        return std::make_shared<LXWebViewController>(fields["urlString"].toString());
    });
}
