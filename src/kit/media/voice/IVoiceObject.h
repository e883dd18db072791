#pragma once

#include <memory>

class IVoiceObject {
public:
    virtual ~IVoiceObject() = default;
};

enum VoiceObjectType {
    VOICE_OBJECT_ENGINE,     // IVOE_Engine, one for all who hold it
    VOICE_OBJECT_MIXER,      // CVOE_EqMixer
    VOICE_OBJECT_DEVICE,     // CVoiceDevice
    VOICE_OBJECT_DEVICE_LIST // IVoiceDeviceMgr
};

/// Null for another type. It is destroyed with its last holder.
std::shared_ptr<IVoiceObject> CreateVoiceObject(int type);

template <class Interface>
std::shared_ptr<Interface> CreateVoiceObject(VoiceObjectType type) {
    return std::dynamic_pointer_cast<Interface>(CreateVoiceObject(static_cast<int>(type)));
}
