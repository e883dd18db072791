#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "kit/conference/messages/ModuleMessage.h"

// Module messages as the sessions take and bring them: the header, then the fields.

/// 0 when the bytes are too few to say.
uint16_t moduleTypeOf(std::string_view bytes);

std::optional<std::string> encodeModuleRecord(uint16_t type, WireRecord record);
bool decodeModuleRecord(std::string_view bytes, WireRecord record);

/// None when a text or a list is too long for its field.
template <class Message>
std::optional<std::string> toBytes(const Message& message) {
    return encodeModuleRecord(message.type, WireRecord::Of(message));
}

/// Ignores the type in the header. False when the bytes end early; what was read until then stays.
template <class Message>
bool fromBytes(std::string_view bytes, Message& message) {
    return decodeModuleRecord(bytes, WireRecord::Of(message));
}
