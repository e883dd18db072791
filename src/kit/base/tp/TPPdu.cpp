/*
 * Works out from the first bytes of a message how long it is, and picks the shorter form for plain
 * data.
 */
#include "kit/base/tp/TPPdu.h"

// Indexed by TPPduType, so the order must follow the enum: RUDPData is 8 and takes 7 bytes, 1 for
// the type, 4 for the number and 2 for the length.
static constexpr uint8_t headerLengths[] = {2, 5, 5, 1, 2, 5, 5, 5, 7, 11, 3, 7, 9, 9, 8, 12};

uint32_t tpHeaderLength(TPPduType type) { return headerLengths[static_cast<uint8_t>(type)]; }

std::optional<uint64_t> tpPduLength(std::string_view start) {
    if (start.empty()) return 1;
    const auto type = static_cast<uint8_t>(start[0]);
    if (type >= std::size(headerLengths)) return std::nullopt;

    // In 64 bits, a header plus the largest 32-bit length doesn't wrap.
    const uint64_t header = headerLengths[type];
    if (start.size() < header) return header;
    const auto integer = [start](size_t offset, size_t width) {
        // The lowest byte comes first: the bytes 44 and 1 give 300.
        uint64_t value = 0;
        while (width-- > 0) value = value << 8 | static_cast<uint8_t>(start[offset + width]);
        return value;
    };
    switch (static_cast<TPPduType>(type)) {
        case TPPduType::ConnReq:
        case TPPduType::ShortData:
            return header + integer(1, 1);
        case TPPduType::Data:
            return header + integer(1, 4);
        case TPPduType::RUDPData:
        case TPPduType::RUDPDataSplitFirst:
        case TPPduType::RUDPChannelData:
        case TPPduType::RUDPChannelDataSplitFirst:
            return header + integer(5, 2);
        case TPPduType::NACKList:
            // Each number takes 4 bytes, so a list of 3 makes 15 bytes.
            return header + 4 * integer(2, 1);
        default:
            return header;
    }
}

CDataPackage makeDataPdu(CDataPackage&& payload) {
    const uint32_t length = payload.GetPackageLength();
    if (length >= 256) return makePdu(CTPPduData{.m_dwLen = length}, std::move(payload));
    return makePdu(CTPPduShortData{.m_dwLen = static_cast<uint8_t>(length)}, std::move(payload));
}
