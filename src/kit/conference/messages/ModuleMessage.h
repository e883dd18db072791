#pragma once

#include "kit/base/core/WireFamily.h"
#include "kit/conference/messages/Ids.h"
#include "kit/conference/messages/Shapes.h"

// What the modules of a room say to each other inside session data, unless it is XML or media.
// The high byte of the type names the module:
//
//     0x01 chat          0x02 documents      0x05 questions      0x07 votes and cards
//     0x08 annotations   0x09 desktop share  0x0A broadcasts     0x0C file transfer
//     0x0E live on demand                    0x10 room control

struct pdu_base {
    uint8_t prefix = 1; // nobody looks at it
    uint16_t type = 0;
};

template <class... Messages>
struct ModuleFamily {
    using Header = pdu_base;
    using Members = WireMembers<Messages...>;
    static constexpr WireRules rules{.factory = "pdu_base::Decode"};
};

/// The messages of one module: using ChatPdu = ModulePdu<pdu_chat_cache>;
template <class... Messages>
using ModulePdu = WirePdu<ModuleFamily<Messages...>>;

/// None when the bytes are no message of the module.
template <class Pdu>
Pdu decodeModulePdu(std::string_view bytes) {
    CDataPackage package = CDataPackage::View(bytes.data(), bytes.size());
    Pdu pdu;
    Pdu::DecodePdu(package, pdu);
    return pdu;
}

// The messages of the document module that are for the server.

/// Asks with the value 0 for a file handle, and comes back with one.
using pdu_file_handle = pdu_value<0x0205>;

struct pdu_open_by_name {
    static constexpr uint16_t types[] = {0x0207, 0x0208}; // without and with the caller's flag
    uint16_t type = 0x0207;
    UserId userId{};
    std::string userName{};
    std::string documentName{};

    static void fields(auto& m, auto&& io) { io(m.userId, m.userName, m.documentName); }
};
