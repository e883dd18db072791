#include "api/client/HostApplication.h"

#include "api/client/UserDataCenter.h"

static HostApplication none;
static HostApplication* host = &none;

HostApplication& HostApplication::current() { return *host; }
void HostApplication::setCurrent(HostApplication* application) {
    host = application ? application : &none;
}

std::function<void()> HostApplication::whenRefused() {
    return [] {
        UserDataCenter::endSession();
        current().addUserLoginStateObserver();
    };
}
