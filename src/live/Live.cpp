/*
 * Registers the pictures of the live classes and ties their two routes to the view controllers
 * that show them.
 */
#include "live/Live.h"

#include "live/LiveLook.h"
#include "live/lists/LXVideoLiveDetaiViewController.h"
#include "live/lists/LXVideoLiveViewController.h"

void addLive(AppDelegate&) {
    ui::addPictures(live::pictures());
    screens::add<routes::LiveList, LXVideoLiveViewController>();
    screens::add<routes::LiveCourse, LXVideoLiveDetaiViewController>();
}
