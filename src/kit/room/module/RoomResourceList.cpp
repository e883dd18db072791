/*
 * Keeps a local copy of shared resources and sends changes through the given sender. The setters
 * copy the first entry of a type, change one field and pass it to Change, which modifies it or
 * publishes a new one. Updates from the server come in through Apply and change the copy without
 * sending. No lock guards the list.
 */
#include "kit/room/module/RoomResourceList.h"

#include <algorithm>

#include "kit/base/core/ResultCodes.h"
#include "kit/base/core/TextUtil.h"

namespace {

// Keeps a reference to wanted, so the result may not outlive it.
auto sameName(const MeetingResource& wanted) {
    return [&](const MeetingResource& each) {
        return each.type == wanted.type && each.description == wanted.description;
    };
}

} // namespace

// The pointer leads into the vector, so it holds only until the list next changes.
const MeetingResource* RoomResourceList::Find(uint16_t type) const {
    const auto found = std::ranges::find(resources_, type, &MeetingResource::type);
    return found == resources_.end() ? nullptr : &*found;
}

uint32_t RoomResourceList::FindChannel(std::string_view name) const {
    for (const MeetingResource& each : resources_)
        if (each.type == RESOURCE_CHANNEL && each.description == name) return each.value;
    return 0;
}

std::optional<uint32_t> RoomResourceList::GetValue(uint16_t type) const {
    const MeetingResource* found = Find(type);
    return found ? std::optional(found->value) : std::nullopt;
}

std::string RoomResourceList::GetText(uint16_t type) const {
    const MeetingResource* found = Find(type);
    return found ? found->text : std::string();
}

uint64_t RoomResourceList::GetNumber(uint16_t type) const { return leadingUnsigned(GetText(type)); }

bool RoomResourceList::SetValue(uint16_t type, uint32_t value, UserId owner) {
    MeetingResource changed = FindOrNew(type, owner);
    changed.value = value;
    return Change(changed);
}

bool RoomResourceList::SetText(uint16_t type, const std::string& text, UserId owner) {
    MeetingResource changed = FindOrNew(type, owner);
    changed.text = text;
    return Change(changed);
}

bool RoomResourceList::SetNumber(uint16_t type, uint64_t number, UserId owner) {
    return SetText(type, std::to_string(number), owner);
}

bool RoomResourceList::Publish(const MeetingResource& added) {
    // Sent first: a failed request leaves no entry here that the others lack.
    if (send_({{UpdateAction::Add, added}}) != RESULT_OK) return false;
    Add(added);
    return true;
}

void RoomResourceList::Add(const MeetingResource& resource) {
    if (std::ranges::none_of(resources_, sameName(resource))) resources_.push_back(resource);
}

void RoomResourceList::Remove(const MeetingResource& resource) {
    const auto found = std::ranges::find_if(resources_, [&](const MeetingResource& each) {
        // Goes by value, not by name: entries of one type and value are told apart by their order
        // alone.
        return each.type == resource.type && each.value == resource.value;
    });
    if (found != resources_.end()) resources_.erase(found);
}

void RoomResourceList::Modify(const MeetingResource& resource) {
    const auto found = std::ranges::find_if(resources_, sameName(resource));
    if (found == resources_.end()) return;
    // Only value and text are taken over. The entry keeps the owner it has, even when the setter
    // named another one.
    found->value = resource.value;
    found->text = resource.text;
}

void RoomResourceList::Apply(const std::vector<MeetingResourceUpdate>& updates) {
    // Order counts. With an entry "a" of value 1, Remove of value 1 and then Add of "a" with value
    // 2 leaves 2; the other way round, Add would be ignored and Remove would leave nothing.
    for (const auto& [action, resource] : updates) {
        if (action == UpdateAction::Add) Add(resource);
        if (action == UpdateAction::Remove) Remove(resource);
        if (action == UpdateAction::Modify) Modify(resource);
    }
}

MeetingResource RoomResourceList::FindOrNew(uint16_t type, UserId owner) const {
    const MeetingResource* found = Find(type);
    MeetingResource resource = found ? *found : MeetingResource();
    resource.type = type;
    resource.owner = owner;
    return resource;
}

bool RoomResourceList::Change(const MeetingResource& changed) {
    if (!Find(changed.type)) return Publish(changed);
    // The copy changes before the request goes out and stays changed when sending fails, so false
    // doesn't mean that nothing happened here.
    Modify(changed);
    return send_({{UpdateAction::Modify, changed}}) == RESULT_OK;
}
