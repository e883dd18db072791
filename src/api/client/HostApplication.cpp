#include "api/client/HostApplication.h"

#include "api/client/UserDataCenter.h"

static HostApplication none;
static HostApplication* host = &none;

HostApplication& HostApplication::current() { return *host; }
void HostApplication::setCurrent(HostApplication* application) {
    host = application ? application : &none;
}

void HostApplication::whenRefused(const QString& reason) {
    UserDataCenter::endSession();
    addUserLoginStateObserver();
    tell(reason);
}
