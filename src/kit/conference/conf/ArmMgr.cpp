#include "kit/base/core/CRelativeTimeStamp.h"
#include "kit/conference/conf/CArmConf.h"

namespace {

// Counts the meetings, as the next one may be made a moment before the last one goes.
int users = 0;

} // namespace

int ArmMgrInit() {
    if (users++ == 0) CRelativeTimeStamp::Instance();
    return RESULT_OK;
}

int ArmMgrUninit() {
    if (users > 0 && --users == 0) CRelativeTimeStamp::Release();
    return RESULT_OK;
}

int CreateConference(CSmartPointerT<IGCCInterface>& conference) {
    if (users == 0) return assertFailed("m_pArmMgr", RESULT_NOT_INITIALIZED);
    conference = makeCounted<CArmConf>();
    return RESULT_OK;
}
