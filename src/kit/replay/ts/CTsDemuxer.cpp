/*
 * Splits an MPEG transport stream held in memory into tags: NAL units for video, whole PES
 * payloads for sound. Opening finds the packet size and reads ahead until a program map has filled
 * streams_, then goes back to the start. ReadPackets then sends each packet by its pid either to
 * TakeStreamData, which gathers a PES packet for Emit, or to TakeSectionData, which gathers
 * tables. The program list adds the pids of the maps to sections_, and the maps add the media to
 * streams_.
 */
#include "kit/replay/ts/CTsDemuxer.h"

#include <algorithm>
#include <array>
#include <utility>

#include "kit/base/core/ResultCodes.h"
#include "kit/base/files/WholeFile.h"

namespace {

using namespace std::string_view_literals;

constexpr uint8_t syncByte = 0x47;
constexpr size_t plainPacketSize = 188;
constexpr size_t probeSize = 8192;
constexpr size_t longestSection = 4096;
constexpr size_t pesStartSize = 6; // start code, stream id, length
constexpr auto startCode = "\0\0\1"sv;

Bytes behind(Bytes bytes, size_t count) { return bytes.subspan(std::min(count, bytes.size())); }
Bytes upTo(Bytes bytes, size_t count) { return bytes.first(std::min(count, bytes.size())); }
uint16_t pidAt(Bytes bytes, size_t at) { return bigEndian(bytes.subspan(at, 2)) & 0x1FFF; }
size_t lengthAt(Bytes bytes, size_t at) { return bigEndian(bytes.subspan(at, 2)) & 0xFFF; }

// Highest bit first and with no inversion at the end, so that a section run through together with
// its own checksum gives 0.
uint32_t crc32(Bytes bytes) {
    uint32_t crc = 0xFFFFFFFF;
    for (const uint32_t byte : bytes) {
        crc ^= byte << 24;
        for (int bit = 0; bit < 8; ++bit) crc = crc << 1 ^ (crc >> 31 ? 0x04C11DB7 : 0);
    }
    return crc;
}

// Counts likely packet starts by their remainder. With the right size they fall together: starts
// at 0, 188 and 376 all have remainder 0 for 188, but 0, 188 and 184 for 192. The flag bits are
// tested too, since 0x47 also occurs inside payloads.
int syncScore(Bytes bytes, size_t packetSize) {
    std::vector<int> counts(packetSize);
    for (size_t at = 0; at + 3 < bytes.size(); ++at)
        if (bytes[at] == syncByte && !(bytes[at + 1] & 0x80) && (bytes[at + 3] & 0x30))
            ++counts[at % packetSize];
    return std::ranges::max(counts);
}

std::optional<Bytes> findDescriptor(Bytes descriptors, uint8_t tag) {
    // A descriptor is a tag, a length and that many bytes. A length that points past the end is
    // cut to what is there.
    for (; descriptors.size() >= 2; descriptors = behind(descriptors, 2 + descriptors[1]))
        if (descriptors[0] == tag) return upTo(descriptors.subspan(2), descriptors[1]);
    return {};
}

std::string_view registrationOf(Bytes descriptors) {
    return asText(upTo(findDescriptor(descriptors, 5).value_or(Bytes()), 4));
}

bool describesSound(Bytes descriptors) {
    const auto name = registrationOf(descriptors);
    return name == "AC-3" || name == "BSSD" || name.starts_with("DTS") ||
           findDescriptor(descriptors, 0x6A) || findDescriptor(descriptors, 0x7A) ||
           findDescriptor(descriptors, 0x7B);
}

/// The size that a PES packet announces for itself; 0 when it ends with the start of the next.
size_t announcedSize(Bytes pes) {
    // The length field doesn't count the six bytes up to its own end: 100 there means 106 in all.
    const size_t length = pes.size() < pesStartSize ? 0 : bigEndian(pes.subspan(4, 2));
    return length ? pesStartSize + length : 0;
}

// Packets with these stream ids have their data right behind the length, without flags or time
// stamps.
bool hasPesHeader(uint8_t streamId) {
    constexpr std::array<uint8_t, 7> bare{0xBC, 0xBF, 0xF0, 0xF1, 0xF2, 0xF8, 0xFF};
    return std::ranges::find(bare, streamId) == bare.end();
}

// The 33 bits lie in three pieces with marker bits between them. 21 00 05 BF 21 gives 0, 2 << 15
// and 24464, together 90000, which is one second at 90 kHz.
uint64_t timeStampOf(Bytes five) {
    return uint64_t{five[0] & 0x0Eu} << 29 | uint64_t{bigEndian(five.subspan(1, 2)) >> 1} << 15 |
           bigEndian(five.subspan(3, 2)) >> 1;
}

void SplitNalUnits(std::string_view payload, std::optional<uint64_t> time,
                   std::vector<CTsTag>& tags) {
    constexpr int delimiter = 9;
    for (size_t at = payload.find(startCode); at != payload.npos;) {
        const size_t start = at + startCode.size();
        // When no further code follows, at is npos and the unit reaches to the end of the payload.
        at = payload.find(startCode, start);
        std::string_view unit = payload.substr(start, at - start);
        if (at != payload.npos && unit.ends_with('\0')) unit.remove_suffix(1); // of a 4-byte code
        // The type is in the low five bits: 0x65 gives 5. Delimiters carry no picture data and are
        // left out.
        if (!unit.empty() && (unit[0] & 0x1F) != delimiter)
            tags.push_back({unit[0] & 0x1F, time, std::string(unit)});
    }
}

} // namespace

int CTsDemuxer::Open(const std::string& path) {
    auto segment = readWholeFile(path);
    if (!segment) return RESULT_OPEN_FAILED;
    OpenMemory(std::move(*segment));
    return RESULT_OK;
}

void CTsDemuxer::OpenMemory(std::string segment) {
    *this = {};
    segment_ = std::move(segment);
    packetSize_ = ProbePacketSize(upTo(asBytes(segment_), probeSize));

    // Media may come before the table that says what they are.
    sections_.try_emplace(0);
    // Stops at the first map that names a stream, or at the end of the segment.
    for (auto packet = NextPacket(); packet && streams_.empty(); packet = NextPacket())
        TakeSectionData(*packet);
    // The second pass reads the same packets with streams_ filled, so media from before the map
    // are not lost.
    position_ = 0;
}

size_t CTsDemuxer::ProbePacketSize(Bytes start) {
    if (start.size() <= 1020) return plainPacketSize;
    const int plain = syncScore(start, plainPacketSize);
    const int timed = syncScore(start, 192);
    const int corrected = syncScore(start, 204);
    // A longer size has to beat both others, so a tie between plain and another falls to 188.
    if (timed > plain && timed > corrected) return 192;
    return corrected > plain && corrected > timed ? 204 : plainPacketSize;
}

// Reads until at least one tag has been added. False means that the segment is used up.
bool CTsDemuxer::ReadPackets(std::vector<CTsTag>& tags) {
    const size_t before = tags.size();
    while (tags.size() == before) {
        const auto packet = NextPacket();
        if (!packet) {
            // A PES packet without an announced size ends with the next start, and at the end of
            // the segment none follows, so what is gathered goes out here.
            for (auto& [pid, stream] : streams_) Emit(stream, tags);
            break;
        }
        const auto stream = streams_.find(packet->pid);
        if (stream == streams_.end()) TakeSectionData(*packet);
        else TakeStreamData(stream->second, *packet, tags);
    }
    return tags.size() > before;
}

/// The next packet that has a payload.
std::optional<CTsDemuxer::Packet> CTsDemuxer::NextPacket() {
    for (;;) {
        // Bytes before the next sync byte are skipped. The minimum turns both npos and a position
        // past the end into the size, which keeps the subtraction below from wrapping.
        position_ = std::min(segment_.find(char{syncByte}, position_), segment_.size());
        if (segment_.size() - position_ < plainPacketSize) return {};
        const Bytes bytes = asBytes(segment_).subspan(position_, plainPacketSize);
        // Packets of 192 or 204 bytes are stepped over whole, though 188 bytes of them are read.
        position_ += packetSize_;

        const bool adapted = bytes[3] & 0x20;
        // The adaptation field's length in byte 4 doesn't count itself: with 7 there, the payload
        // begins at byte 12. A length past the packet leaves an empty payload, and the packet is
        // passed over.
        const Bytes payload = behind(bytes, adapted ? 5 + bytes[4] : 4);
        if ((bytes[3] & 0x10) && !payload.empty())
            return Packet{pidAt(bytes, 1), (bytes[1] & 0x40) != 0, bytes[3] & 15, payload};
    }
}

void CTsDemuxer::TakeSectionData(const Packet& packet) {
    const auto found = sections_.find(packet.pid);
    if (found == sections_.end()) return;
    Section& section = found->second;
    const auto previous = std::exchange(section.counter, packet.counter);
    // The counter has four bits, so 0 follows 15. After a gap the half-gathered section can't be
    // completed and is dropped.
    if (previous && ((*previous + 1) & 15) != packet.counter) section.bytes.clear();

    // The first byte of a start says how much of the last section comes before the new one.
    const Bytes payload = packet.payload.subspan(packet.startsUnit ? 1 : 0);
    const Bytes rest = packet.startsUnit ? upTo(payload, packet.payload[0]) : payload;
    // Without a beginning in the buffer, the rest of a section is of no use. With 3 as the first
    // byte, three bytes end the old section and the new one starts behind them.
    if (!section.bytes.empty()) GatherSection(section, rest);
    if (!packet.startsUnit) return;
    section.bytes.clear();
    GatherSection(section, payload.subspan(rest.size()));
}

void CTsDemuxer::GatherSection(Section& section, Bytes bytes) {
    constexpr size_t headSize = 8, crcSize = 4;
    section.bytes += asText(bytes);
    // The length is in bytes 1 and 2 and counts what comes after them, hence the 3 that is added
    // to it.
    if (section.bytes.size() < 3) return;
    const size_t size = 3 + lengthAt(asBytes(section.bytes), 1);
    // Waits for more, except when the length is beyond the limit: such a section goes on to be
    // thrown away instead of growing.
    if (size <= longestSection && section.bytes.size() < size) return;

    const std::string gathered = std::exchange(section.bytes, {});
    // At least 12 bytes, or the size of the table below would wrap around.
    if (size > longestSection || size < headSize + crcSize) return;
    const Bytes whole = asBytes(gathered).first(size);
    if (crc32(whole) != 0) return;
    const Bytes table = whole.subspan(headSize, size - headSize - crcSize);
    // Table 0 lists the programs, table 2 is the map of one program.
    if (whole[0] == 0) ReadProgramList(table);
    if (whole[0] == 2) ReadProgramMap(table);
}

void CTsDemuxer::ReadProgramList(Bytes table) {
    // Each entry is a program number and a pid. Number 0 stands for network information, not for a
    // program. A section that is already being gathered is kept as it is.
    for (; table.size() >= 4; table = table.subspan(4))
        if (bigEndian(table.first(2)) != 0) sections_.try_emplace(pidAt(table, 2));
}

void CTsDemuxer::ReadProgramMap(Bytes table) {
    if (table.size() < 4) return;
    const size_t aboutProgram = lengthAt(table, 2);
    // Some stream types mean sound only under this registration, so it is looked up before the
    // streams.
    const bool bluRay = registrationOf(upTo(table.subspan(4), aboutProgram)) == "HDMV";
    for (table = behind(table, 4 + aboutProgram); table.size() >= 5;) {
        const Bytes descriptors = upTo(table.subspan(5), lengthAt(table, 3));
        // Streams of no known medium are entered too, with None, and Emit throws their data away.
        // A repeated map sets the medium again but leaves a half-gathered PES packet alone.
        streams_[pidAt(table, 1)].media = MediaOf(table[0], descriptors, bluRay);
        table = table.subspan(5 + descriptors.size());
    }
}

CTsDemuxer::Media CTsDemuxer::MediaOf(uint8_t streamType, Bytes descriptors, bool bluRay) {
    const auto isOneOf = [streamType](std::initializer_list<int> types) {
        return std::ranges::count(types, streamType) > 0;
    };
    if (isOneOf({0x01, 0x02, 0x10, 0x1B, 0xD1, 0xEA})) return Media::Video;
    if (streamType == 0x0F) return Media::Aac;
    const bool sound = isOneOf({0x03, 0x04, 0x11, 0x81, 0x8A}) ||
                       (bluRay && isOneOf({0x80, 0x82, 0x83, 0x84})) ||
                       (streamType == 0x06 && describesSound(descriptors));
    return sound ? Media::OtherAudio : Media::None;
}

void CTsDemuxer::TakeStreamData(Stream& stream, const Packet& packet, std::vector<CTsTag>& tags) {
    // A new start ends the packet before it. Data that come without a start have no header and are
    // dropped.
    if (packet.startsUnit) Emit(stream, tags);
    else if (stream.pes.empty()) return;
    stream.pes += asText(packet.payload);
    const size_t size = announcedSize(asBytes(stream.pes));
    // With no size announced, the next start ends the packet. Otherwise it goes out once complete:
    // of 184 bytes gathered with 100 announced in all, the last 84 are cut off.
    if (size == 0 || stream.pes.size() < size) return;
    stream.pes.resize(size);
    Emit(stream, tags);
}

void CTsDemuxer::Emit(Stream& stream, std::vector<CTsTag>& tags) {
    constexpr uint8_t padding = 0xBE;
    // Taken out before the checks, so that the stream is empty again even when the packet is
    // rejected.
    const std::string gathered = std::exchange(stream.pes, {});
    const Bytes pes = asBytes(gathered);
    // The three bytes more make sure that the flags and the header length can be read below.
    if (stream.media == Media::None || pes.size() < pesStartSize + 3) return;
    if (!gathered.starts_with(startCode) || pes[3] == padding) return;

    Bytes payload = pes.subspan(pesStartSize);
    std::optional<uint64_t> time;
    if (hasPesHeader(pes[3])) {
        const Bytes fields = upTo(payload.subspan(3), payload[2]);
        // The top flag bit says that a presentation time comes first in the fields, and it takes
        // five bytes.
        if ((payload[1] & 0x80) && fields.size() >= 5) time = timeStampOf(fields);
        payload = payload.subspan(3 + fields.size());
    }
    if (stream.media == Media::Video) return SplitNalUnits(asText(payload), time, tags);
    if (payload.empty()) return;
    tags.push_back({stream.media == Media::Aac ? CTsTag::Aac : CTsTag::OtherAudio, time,
                    std::string(asText(payload))});
}
