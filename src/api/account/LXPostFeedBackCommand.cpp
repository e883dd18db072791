#include "api/account/LXPostFeedBackCommand.h"

#include "api/client/DeviceIdentity.h"
#include "api/client/HostApplication.h"
#include "platform/core/Device.h"

static QString networkName(platform::DataNetwork network) {
    using enum platform::DataNetwork;
    switch (network) {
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

// Unlike everywhere else the service expects a fixed device name here, and the whole system
// version.
LXPostFeedBackCommand_input::LXPostFeedBackCommand_input()
    : token(HostApplication::current().token()),
      sysdev("ios"),
      sysver(platform::Device::current().systemVersion),
      appver(applicationVersion()),
      apptype(clientType),
      syswlan(networkName(platform::Device::current().dataNetwork)) {}
