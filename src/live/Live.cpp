#include "live/Live.h"

#include "live/LiveLook.h"

void addLive(AppDelegate&) {
    ui::addPictures(live::pictures());
    ui::addPictures(live::emojiPictures());
}
