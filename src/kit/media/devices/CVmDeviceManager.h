#pragma once

#include <memory>
#include <vector>

#include "kit/media/devices/CDevice.h"
#include "kit/media/devices/IAvDeviceEnum.h"

/// The count is that of the devices after the change.
class CVmDeviceManagerSink {
public:
    virtual ~CVmDeviceManagerSink() = default;
    virtual void OnDeviceAddNotice(CDevice* device, int count) = 0;
    /// The device is deleted when this returns.
    virtual void OnDeviceRemoveNotice(CDevice* device, int count) = 0;
};

/// The devices of one kind, of which at most one is active. It lives on the main thread.
class CVmDeviceManager {
public:
    enum class Change { Added, Removed };

    /// Lists what the enumerator has, without notices.
    CVmDeviceManager(AvDeviceType type, CVmDeviceManagerSink& owner,
                     std::unique_ptr<IAvDeviceEnum> enumerator);

    int DeviceCount() const { return static_cast<int>(devices_.size()); }
    CDevice* GetActiveDevice() const { return active_; }
    CDevice* GetDeviceAt(int index) const;
    CDevice* FindDevice(const std::string& guid) const;
    /// The first one for null.
    CDevice* NextAvailableDevice(const CDevice* device) const;
    int IndexOfDevice(const CDevice* device) const;
    void ClearActiveDevice() { active_ = nullptr; }

    /// Asks the enumerator again and tells the owner what came and went.
    void RefreshDevices();
    /// For a platform that reports changes by itself.
    void OnDeviceChanged(const std::string& name, const std::string& guid, Change change,
                         int count);
    /// The list stays as it is.
    void ReleaseEnumerator() { enumerator_.reset(); }

private:
    friend class CDevice;
    struct Entry {
        std::string name;
        std::string guid;
    };

    std::vector<Entry> Enumerate() const;
    CDevice* AddDevice(const Entry& entry);
    void RemoveDevice(const std::string& guid, int count);

    const AvDeviceType type_;
    CVmDeviceManagerSink& owner_;
    std::unique_ptr<IAvDeviceEnum> enumerator_;
    std::vector<std::unique_ptr<CDevice>> devices_;
    CDevice* active_ = nullptr;
};
