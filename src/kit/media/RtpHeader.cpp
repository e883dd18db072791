/*
 * Writes the fixed header into the caller's buffer, which must hold twelve bytes at least.
 */
#include "kit/media/RtpHeader.h"

#include "kit/base/codec/CRTPPacket.h"

void RtpHeader::WriteTo(std::span<uint8_t> packet) const {
    // Padding and source count aren't set below; they stay 0 only through this.
    packet[0] = packet[1] = 0;
    CRTPPacket header(packet.data(), static_cast<int>(packet.size()));
    header.SetVersion(version);
    header.SetExtension(extension);
    header.SetMarker(marker);
    header.SetPayloadType(payloadType);
    header.SetSequence(sequence);
    header.SetTimestamp(timestamp);
    header.SetSSRC(source);
}
