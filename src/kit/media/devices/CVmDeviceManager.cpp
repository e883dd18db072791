#include "kit/media/devices/CVmDeviceManager.h"

#include <algorithm>

#include "kit/base/core/CLogWrapper.h"

CVmDeviceManager::CVmDeviceManager(AvDeviceType type, CVmDeviceManagerSink& owner,
                                   std::unique_ptr<IAvDeviceEnum> enumerator)
    : type_(type), owner_(owner), enumerator_(std::move(enumerator)) {
    logInfo("CVmDeviceManager::CVmDeviceManager, deviceType=", type_, " this=", this);
    for (const Entry& entry : Enumerate()) AddDevice(entry);
}

CDevice* CVmDeviceManager::GetDeviceAt(int index) const {
    return index >= 0 && index < DeviceCount() ? devices_[index].get() : nullptr;
}

CDevice* CVmDeviceManager::FindDevice(const std::string& guid) const {
    const auto found = std::ranges::find(devices_, guid, &CDevice::GetGuid);
    return found == devices_.end() ? nullptr : found->get();
}

CDevice* CVmDeviceManager::NextAvailableDevice(const CDevice* device) const {
    const int index = IndexOfDevice(device);
    return device && index < 0 ? nullptr : GetDeviceAt(index + 1);
}

int CVmDeviceManager::IndexOfDevice(const CDevice* device) const {
    const auto found = std::ranges::find(devices_, device, &std::unique_ptr<CDevice>::get);
    return found == devices_.end() ? -1 : static_cast<int>(found - devices_.begin());
}

void CVmDeviceManager::RefreshDevices() {
    logInfo("CVmDeviceManager::RefreshDevices() this=", this);
    if (!enumerator_) return;
    const std::vector<Entry> present = Enumerate();
    const int count = static_cast<int>(present.size());
    for (const Entry& entry : present)
        if (!FindDevice(entry.guid)) owner_.OnDeviceAddNotice(AddDevice(entry), count);

    std::vector<std::string> gone;
    for (const auto& device : devices_)
        if (std::ranges::count(present, device->GetGuid(), &Entry::guid) == 0)
            gone.push_back(device->GetGuid());
    for (const std::string& guid : gone) RemoveDevice(guid, count);
}

void CVmDeviceManager::OnDeviceChanged(const std::string& name, const std::string& guid,
                                       Change change, int count) {
    logInfo("CVmDeviceManager::OnDeviceChanged ChangeMode=", change, " devicename=", name);
    if (change == Change::Removed) return RemoveDevice(guid, count);
    if (!FindDevice(guid)) owner_.OnDeviceAddNotice(AddDevice({name, guid}), count);
}

std::vector<CVmDeviceManager::Entry> CVmDeviceManager::Enumerate() const {
    std::vector<Entry> entries;
    const int count = enumerator_ ? enumerator_->GetDeviceCount() : 0;
    for (int index = 0; index < count; ++index)
        if (Entry entry; enumerator_->GetDeviceName(index, entry.name, entry.guid))
            entries.push_back(std::move(entry));
    return entries;
}

CDevice* CVmDeviceManager::AddDevice(const Entry& entry) {
    logInfo("device type=", type_, ",device ", devices_.size(), " : name:", entry.name,
            ",guid:", entry.guid);
    return devices_.emplace_back(std::make_unique<CDevice>(*this, entry.name, entry.guid)).get();
}

// The device leaves the list before the owner looks for another to use.
void CVmDeviceManager::RemoveDevice(const std::string& guid, int count) {
    logInfo("CVmDeviceManager::RemoveDevice szUniqueName=", guid);
    const auto found = std::ranges::find(devices_, guid, &CDevice::GetGuid);
    if (found == devices_.end()) return;
    const std::unique_ptr<CDevice> device = std::move(*found);
    devices_.erase(found);
    if (active_ == device.get()) active_ = nullptr;
    owner_.OnDeviceRemoveNotice(device.get(), count);
}
