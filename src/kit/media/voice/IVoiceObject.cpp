#include "kit/media/voice/IVoiceObject.h"

#include "kit/media/voice/CVOE_Engine.h"
#include "kit/media/voice/CVOE_EqMixer.h"
#include "kit/media/voice/CVoiceDevice.h"
#include "kit/media/voice/IVoiceDeviceMgr.h"

namespace {

std::shared_ptr<IVoiceObject> sharedEngine() {
    static std::mutex mutex;
    static std::weak_ptr<IVoiceObject> existing;
    std::scoped_lock lock(mutex);
    auto engine = existing.lock();
    if (!engine) existing = engine = std::make_shared<CVOE_Engine>();
    return engine;
}

} // namespace

std::shared_ptr<IVoiceObject> CreateVoiceObject(int type) {
    if (type == VOICE_OBJECT_ENGINE) return sharedEngine();
    if (type == VOICE_OBJECT_MIXER) return std::make_shared<CVOE_EqMixer>();
    if (type == VOICE_OBJECT_DEVICE) return std::make_shared<CVoiceDevice>();
    if (type == VOICE_OBJECT_DEVICE_LIST) return std::make_shared<CVoiceDeviceMgr>();
    return nullptr;
}
