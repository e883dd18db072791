/*
 * Sets up what all features share, the artwork and the screens for scanning and web pages, without
 * needing the delegate, then hands the delegate to one feature after another.
 */
#include "features/Features.h"

#include "account/Account.h"
#include "app/LXScanCodeViewController.h"
#include "app/LXWebViewController.h"
#include "app/routes/AppRoutes.h"
#include "comments/CommentLook.h"
#include "course/Course.h"
#include "live/Live.h"
#include "player/PlayerArtwork.h"
#include "practice/Practice.h"
#include "shop/Shop.h"
#include "ui/Artwork.h"
#include "video/Video.h"

static void addShell() {
    artwork::addAll();
    ui::addPictures(comments::pictures());
    ui::addPictures(playerPictures());
    // The route type stands for the screen, and the controller type behind it is named only here.
    screens::add<routes::Scanner, LXScanCodeViewController>();
    screens::add<routes::WebPage, LXWebViewController>();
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
