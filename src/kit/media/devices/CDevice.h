#pragma once

#include <cstdint>
#include <string>

class CVmDeviceManager;

enum AvDeviceType : uint8_t {
    AV_DEVICE_TYPE_CAMERA,
    AV_DEVICE_TYPE_MICROPHONE,
    AV_DEVICE_TYPE_SPEAKER
};

/// An entry of a device list, which owns it.
class CDevice {
public:
    CDevice(CVmDeviceManager& list, std::string name, std::string guid)
        : list_(list), name_(std::move(name)), guid_(std::move(guid)) {}

    const std::string& GetName() const { return name_; }
    const std::string& GetGuid() const { return guid_; }
    AvDeviceType GetType() const;

    bool IsActive() const;
    /// Makes it the one of its list that is used from the next start on.
    void Activate();

private:
    CVmDeviceManager& list_;
    const std::string name_;
    const std::string guid_;
};
