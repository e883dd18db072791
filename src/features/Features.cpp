#include "features/Features.h"

#include "account/Account.h"
#include "app/LXScanCodeViewController.h"
#include "app/LXWebViewController.h"
#include "app/routes/AppRoutes.h"
#include "comments/CommentLook.h"
#include "course/Course.h"
#include "live/Live.h"
#include "practice/Practice.h"
#include "shop/Shop.h"
#include "ui/Artwork.h"
#include "video/Video.h"

static void addShell() {
    artwork::addAll();
    ui::addPictures(comments::pictures());
    screens::add<routes::Scanner, LXScanCodeViewController>();
    screens::factory<routes::WebPage>() = [](const routes::WebPage& page) {
        return std::make_shared<LXWebViewController>(page.urlString);
    };
}

void addFeatures(AppDelegate& delegate) {
    addShell();
    addAccount(delegate);
    addCourse(delegate);
    addLive(delegate);
    addPractice(delegate);
    addShop(delegate);
    addVideo(delegate);
}
