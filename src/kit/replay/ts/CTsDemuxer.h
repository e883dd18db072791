#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "kit/base/core/Bytes.h"

/// One unit of H.264 without its start code, or the sound of one PES packet.
struct CTsTag {
    enum Type { Slice = 1, IdrSlice = 5, Sps = 7, Pps = 8, OtherAudio = 0x20, Aac = 0x21 };

    int type = 0;                      // for video, that of the unit
    std::optional<uint64_t> timestamp; // 90,000 a second
    std::string data;
};

/// Takes a segment of an MPEG transport stream apart (ISO/IEC 13818-1).
class CTsDemuxer {
public:
    int Open(const std::string& path);
    void OpenMemory(std::string segment);

    /// Appends at least one packet; false when none is left.
    bool ReadPackets(std::vector<CTsTag>& tags);

    /// 188 unless the sync bytes clearly say 192 or 204.
    static size_t ProbePacketSize(Bytes start);

private:
    enum class Media { None, Video, Aac, OtherAudio };

    struct Packet {
        uint16_t pid = 0;
        bool startsUnit = false;
        int counter = 0;
        Bytes payload;
    };
    struct Section {
        std::string bytes;
        std::optional<int> counter;
    };
    struct Stream {
        Media media = Media::None;
        std::string pes{}; // with its header; empty while the stream waits for the start of one
    };

    std::optional<Packet> NextPacket();
    void TakeSectionData(const Packet& packet);
    void GatherSection(Section& section, Bytes bytes);
    void ReadProgramList(Bytes table);
    void ReadProgramMap(Bytes table);
    static Media MediaOf(uint8_t streamType, Bytes descriptors, bool bluRay);
    static void TakeStreamData(Stream& stream, const Packet& packet, std::vector<CTsTag>& tags);
    static void Emit(Stream& stream, std::vector<CTsTag>& tags);

    std::string segment_;
    size_t position_ = 0;
    size_t packetSize_ = 0;
    std::map<uint16_t, Section> sections_;
    std::map<uint16_t, Stream> streams_;
};
