#pragma once

#include "kit/facade-base/Heartbeat.h"

/// Sets the replay core up and keeps it going. Nothing of the kits runs before the first replay is
/// played or downloaded.
class VodEvnManage {
public:
    static VodEvnManage& shareManage();

    void setVodEvn(); // the same for every record; starts the heartbeat
    void startBitHeart();
    void clearEnv() { mBitHeart_.stop(); }

private:
    Heartbeat mBitHeart_;
};
