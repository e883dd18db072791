#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "kit/conference/messages/ModuleMessage.h"
#include "kit/room/doc/KtDocument.h"

inline constexpr uint16_t PDU_TYPE_PD_DOC = 0x0201;
inline constexpr uint16_t PDU_TYPE_PD_PAGE = 0x0202; // only inside a document
inline constexpr uint16_t PDU_TYPE_PD_COMMAND = 0x0203;

enum DocCommandCode : uint8_t {
    PD_CMD_CLOSED = 1,      // third: the caller's flag
    PD_CMD_ACTIVE,          // second: page; third: step
    PD_CMD_ANISTEP,         // second: page; third: step
    PD_CMD_SERVER_SAVE,     // for the server
    PD_CMD_SERVER_SAVE_RESP // second: 0 when saved; third: the node that asked
};

struct DocCommand {
    static constexpr uint16_t type = PDU_TYPE_PD_COMMAND;
    DocCommandCode code{};
    uint32_t docId = 0;
    uint32_t second = 0;
    uint32_t third = 0;
};

using DocPdu = ModulePdu<DocCommand, pdu_file_handle, pdu_open_by_name>;

// Documents and annotations that end early give what was there: the pages and points that are
// whole, and 0 for the other fields. Encoding gives none when a text or a list is too long for its
// field.

/// With its pages, but without their bytes and annotations.
std::optional<std::string> encodeDocument(const KtDocument& document);
KtDocument decodeDocument(std::string_view bytes);

std::optional<std::string> encodeAnno(const KtAnnoBase& anno);
/// None for another message, and for the plain pointer, which is only sent.
std::shared_ptr<KtAnnoBase> decodeAnno(std::string_view bytes);
