#pragma once

#include <string>

/// The devices of one kind that the platform has now.
class IAvDeviceEnum {
public:
    virtual ~IAvDeviceEnum() = default;
    virtual int GetDeviceCount() = 0;
    virtual bool GetDeviceName(int index, std::string& name, std::string& guid) = 0;
};
