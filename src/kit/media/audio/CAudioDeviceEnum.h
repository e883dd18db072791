/*
 * Shows one half of a voice device list as a device enumeration. The type given at construction
 * picks the half for good, and nothing is cached: each call asks the list, which must outlive this
 * object.
 */
#pragma once

#include "kit/media/devices/CDevice.h"
#include "kit/media/devices/IAvDeviceEnum.h"
#include "kit/media/voice/IVoiceDeviceMgr.h"

/// The microphones or the speakers of a voice device list.
class CAudioDeviceEnum final : public IAvDeviceEnum {
public:
    CAudioDeviceEnum(AvDeviceType type, IVoiceDeviceMgr& list)
        : speakers_(type == AV_DEVICE_TYPE_SPEAKER), list_(list) {}

    int GetDeviceCount() override {
        return speakers_ ? list_.GetPlayoutDeviceCount() : list_.GetRecordDeviceCount();
    }
    bool GetDeviceName(int index, std::string& name, std::string& guid) override {
        // The list answers 0 for success, which becomes true here.
        return 0 == (speakers_ ? list_.GetPlayoutDeviceName(index, name, guid)
                               : list_.GetRecordDeviceName(index, name, guid));
    }

private:
    const bool speakers_;
    IVoiceDeviceMgr& list_;
};
