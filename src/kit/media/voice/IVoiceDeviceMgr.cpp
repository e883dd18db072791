#include "kit/media/voice/IVoiceDeviceMgr.h"

#include "kit/sound/ISoundSystem.h"

namespace {

int describe(const std::vector<SoundDevice>& devices, int index, std::string& name,
             std::string& guid) {
    if (index < 0 || index > std::ssize(devices)) return -1;
    const auto& device =
        index == 0 ? SoundDevice{"default device guid", "default device"} : devices[index - 1];
    name = device.name;
    guid = device.id;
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
    return static_cast<int>(ISoundSystem::Instance().GetOutputs().size()) + 1;
}

int CVoiceDeviceMgr::GetRecordDeviceCount() {
    return static_cast<int>(ISoundSystem::Instance().GetInputs().size()) + 1;
}

int CVoiceDeviceMgr::GetPlayoutDeviceName(int index, std::string& name, std::string& guid) {
    return describe(ISoundSystem::Instance().GetOutputs(), index, name, guid);
}

int CVoiceDeviceMgr::GetRecordDeviceName(int index, std::string& name, std::string& guid) {
    return describe(ISoundSystem::Instance().GetInputs(), index, name, guid);
}
