#include "kit/media/voice/IVoiceDeviceMgr.h"

#include "kit/sound/ISoundSystem.h"

namespace {

int describe(const std::vector<std::string>& devices, int index, std::string& name,
             std::string& guid) {
    if (index < 0 || index > std::ssize(devices)) return -1;
    name = index == 0 ? "default device" : devices[index - 1];
    guid = index == 0 ? "default device guid" : name;
    return 0;
}

} // namespace

int CVmIOSVoiceDeviceMgr::GetPlayoutDeviceName(int, std::string& name, std::string& guid) {
    name = guid = "speaker";
    return 0;
}

int CVmIOSVoiceDeviceMgr::GetRecordDeviceName(int, std::string& name, std::string& guid) {
    name = guid = "micphone";
    return 0;
}

int CVoiceDeviceMgr::GetPlayoutDeviceCount() {
    return static_cast<int>(ISoundSystem::Instance().GetOutputNames().size()) + 1;
}

int CVoiceDeviceMgr::GetRecordDeviceCount() {
    return static_cast<int>(ISoundSystem::Instance().GetInputNames().size()) + 1;
}

int CVoiceDeviceMgr::GetPlayoutDeviceName(int index, std::string& name, std::string& guid) {
    return describe(ISoundSystem::Instance().GetOutputNames(), index, name, guid);
}

int CVoiceDeviceMgr::GetRecordDeviceName(int index, std::string& name, std::string& guid) {
    return describe(ISoundSystem::Instance().GetInputNames(), index, name, guid);
}
