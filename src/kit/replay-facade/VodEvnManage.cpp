/*
 * Sets up the replay core's environment and then keeps the core alive with a timer that calls its
 * heartbeat every 10 ms, all through one shared object.
 */
#include "kit/replay-facade/VodEvnManage.h"

#include "kit/replay/ReplayCore.h"

using namespace std::chrono_literals;

VodEvnManage& VodEvnManage::shareManage() {
    // Never freed: its timer would outlive the clock.
    static auto& shared = *new VodEvnManage;
    return shared;
}

void VodEvnManage::setVodEvn() {
    constexpr int rgb24 = 0;
    constexpr int mono16kHz = 0;
    SetOfflinePlayEnv(false, rgb24, 0, mono16kHz, true);
    startBitHeart();
}

void VodEvnManage::startBitHeart() { mBitHeart_.start(10ms, OPHeartBeat); }
