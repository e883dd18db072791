/*
 * Registers the pictures, both screens with their routes, and the download service, so the app can
 * open recorded lessons.
 */
#include "video/Video.h"

#include "downloads/VideoDownload.h"
#include "video/LXVideoStudyViewController.h"
#include "video/cache/LXBookCacheViewController.h"

void addVideo(AppDelegate& delegate) {
    ui::addPictures(video::pictures());
    screens::add<routes::VideoStudy, LXVideoStudyViewController>();
    screens::add<routes::CachedCourses, LXBookCacheViewController>();
    VideoDownload::addTo(delegate);
}
