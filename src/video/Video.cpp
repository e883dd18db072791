#include "video/Video.h"

#include "downloads/VideoDownload.h"
#include "player/PlayerArtwork.h"

void addVideo(AppDelegate& delegate) {
    ui::addPictures(playerPictures());
    VideoDownload::addTo(delegate);
}
