/*
 * Packs and reads module messages as one run of bytes, with the type header in front. Decoding
 * moves through the package, so the fields start where the header ended.
 */
#include "kit/room/module/ModuleBytes.h"

uint16_t moduleTypeOf(std::string_view bytes) {
    CDataPackage package = CDataPackage::View(bytes.data(), bytes.size());
    pdu_base header;
    return decodeMessage(header, package) == RESULT_OK ? header.type : 0;
}

std::optional<std::string> encodeModuleRecord(uint16_t type, WireRecord record) {
    const pdu_base header{.type = type};
    CDataPackage package;
    if (wireEncode({WireRecord::Of(header), record}, package) != RESULT_OK) return std::nullopt;
    return package.FlattenPackage();
}

bool decodeModuleRecord(std::string_view bytes, WireRecord record) {
    CDataPackage package = CDataPackage::View(bytes.data(), bytes.size());
    pdu_base header;
    // The header has to be read first, since wireDecode goes on from where it stopped.
    return decodeMessage(header, package) == RESULT_OK && wireDecode(record, package) == RESULT_OK;
}
