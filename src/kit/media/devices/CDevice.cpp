#include "kit/media/devices/CDevice.h"

#include "kit/media/devices/CVmDeviceManager.h"

AvDeviceType CDevice::GetType() const { return list_.type_; }

bool CDevice::IsActive() const { return list_.active_ == this; }

void CDevice::Activate() { list_.active_ = this; }
