#pragma once

#include <string>

#include "kit/media/voice/IVoiceObject.h"

/// The microphones and speakers that can be chosen. The names answer 0 or -1.
class IVoiceDeviceMgr : public IVoiceObject {
public:
    virtual int GetPlayoutDeviceCount() = 0;
    virtual int GetRecordDeviceCount() = 0;
    virtual int GetPlayoutDeviceName(int index, std::string& name, std::string& guid) = 0;
    virtual int GetRecordDeviceName(int index, std::string& name, std::string& guid) = 0;
};

/// A phone's: one of each, and the system decides what stands behind it.
class CVmIOSVoiceDeviceMgr final : public IVoiceDeviceMgr {
public:
    int GetPlayoutDeviceCount() override { return 1; }
    int GetRecordDeviceCount() override { return 1; }
    int GetPlayoutDeviceName(int index, std::string& name, std::string& guid) override;
    int GetRecordDeviceName(int index, std::string& name, std::string& guid) override;
};

/// The default device, then all of the machine.
class CVoiceDeviceMgr final : public IVoiceDeviceMgr {
public:
    int GetPlayoutDeviceCount() override;
    int GetRecordDeviceCount() override;
    int GetPlayoutDeviceName(int index, std::string& name, std::string& guid) override;
    int GetRecordDeviceName(int index, std::string& name, std::string& guid) override;
};
