#include "api/account/LXPostFeedBackCommand.h"

QString LXPostFeedBackCommand_input::networkName() {
    using enum platform::DataNetwork;
    switch (platform::Device::current().dataNetwork) {
        case None:
            return "无网络";
        case Mobile2G:
            return "2G";
        case Mobile3G:
            return "3G";
        case Mobile4G:
            return "4G";
        case Wifi:
            return "WIFI";
        case Unknown:
            break;
    }
    return "";
}
