#pragma once

#include "kit/conference/messages/ModuleMessage.h"
#include "kit/room/users/UserInfo.h"

/// A chat message travels as XML, without a header.
inline constexpr SendFlags CHAT_SEND_FLAGS = SendFlags::ModuleData | SendFlags::Xml;

std::string chatXml(const UserInfo& sender, bool isPublic, std::string_view text,
                    std::string_view richText);

struct CHAT_CACHE_INFO {
    uint32_t value = 0;
    std::string xml{};
};

/// What was said before I came, from the server.
struct pdu_chat_cache {
    static constexpr uint16_t type = 0x0103;
    std::vector<CHAT_CACHE_INFO> entries{};
};

using ChatPdu = ModulePdu<pdu_chat_cache>;
