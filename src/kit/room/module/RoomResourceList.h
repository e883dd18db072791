#pragma once

#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "kit/conference/meeting/MeetingTypes.h"

/// The values that all members of a room, or of one of its sessions, share.
class RoomResourceList {
public:
    /// Asks the server for changes, and answers a result code.
    using Sender = std::function<int(const std::vector<MeetingResourceUpdate>&)>;

    explicit RoomResourceList(Sender send) : send_(std::move(send)) {}

    const std::vector<MeetingResource>& GetAll() const { return resources_; }
    const MeetingResource* Find(uint16_t type) const;  // the first
    uint32_t FindChannel(std::string_view name) const; // 0 when absent
    std::optional<uint32_t> GetValue(uint16_t type) const;
    std::string GetText(uint16_t type) const;
    uint64_t GetNumber(uint16_t type) const; // the text as a decimal; 0 when absent

    // The setters and Publish tell everybody, and answer whether the request went out. A resource
    // that exists changes here at once, a new one is added when the request went out.
    bool SetValue(uint16_t type, uint32_t value, UserId owner = {});
    bool SetText(uint16_t type, const std::string& text, UserId owner = {});
    bool SetNumber(uint16_t type, uint64_t number, UserId owner = {});
    bool Publish(const MeetingResource& added);

    // Add, Remove, Modify and Apply follow what the server says.
    void Add(const MeetingResource& resource);    // unless its type and name are there
    void Remove(const MeetingResource& resource); // the first of its type and value
    void Modify(const MeetingResource& resource); // the first of its type and name
    void Apply(const std::vector<MeetingResourceUpdate>& updates);
    void Clear() { resources_.clear(); }

private:
    MeetingResource FindOrNew(uint16_t type, UserId owner) const;
    bool Change(const MeetingResource& changed);

    Sender send_;
    std::vector<MeetingResource> resources_;
};
