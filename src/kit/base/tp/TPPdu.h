#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "kit/base/core/WireMessage.h"

// The messages of TP, the kits' own transport protocol. Their first byte alone tells how the rest
// is laid out; messages with data have it behind their fields.

enum class TPPduType : uint8_t {
    ConnReq,
    ConnResp,
    DisconnReq,
    Keepalive,
    ShortData, // below 256 bytes
    Data,
    RTT,
    RTTAnswer,
    RUDPData,
    RUDPDataSplitFirst,
    NACKList,
    NACK,
    RTT2,
    RTT2Answer,
    RUDPChannelData,
    RUDPChannelDataSplitFirst,
};

inline bool isPlainData(TPPduType type) {
    return type == TPPduType::ShortData || type == TPPduType::Data;
}

/// The length of a message's fields, including the type.
uint32_t tpHeaderLength(TPPduType type);

/// How many bytes the message takes that starts with these, as far as they tell: ask again when
/// that many are there. Nothing for a type that doesn't exist.
std::optional<uint64_t> tpPduLength(std::string_view start);

template <class Message>
CDataPackage makePdu(const Message& header, CDataPackage&& payload) {
    CDataPackage pdu;
    encodeMessage(header, pdu);
    pdu.Append(std::move(payload));
    return pdu;
}

/// Plain data, in the short form where that will do.
CDataPackage makeDataPdu(CDataPackage&& payload);

struct CTPPduConnReq {
    TPPduType type = TPPduType::ConnReq;
    std::string id;

    static void fields(auto& m, auto&& io) { io(m.type, counted<uint8_t>(m.id)); }
};

struct CTPPduConnResp {
    TPPduType type = TPPduType::ConnResp;
    uint32_t value = 0;
};

struct CTPPduDisconnReq {
    TPPduType type = TPPduType::DisconnReq;
    uint32_t reason = 0;
};

struct CTPPduKeepalive {
    TPPduType type = TPPduType::Keepalive;
};

struct CTPPduShortData {
    TPPduType type = TPPduType::ShortData;
    uint8_t m_dwLen = 0;
};

struct CTPPduData {
    TPPduType type = TPPduType::Data;
    uint32_t m_dwLen = 0;
};

/// Asks for an answer with the same timestamp, which only its sender reads.
struct CTPPduRTT {
    TPPduType type = TPPduType::RTT;
    uint32_t timestamp = 0;
};

struct CTPPduRTT2 {
    TPPduType type = TPPduType::RTT2;
    uint32_t timestamp = 0;
    uint32_t total = 0; // bytes that the asking side has sent, or the answering side received
};

/// A reliable message over UDP, or a later piece of one. All pieces are numbered in one series.
struct CTPPduRUDPData {
    TPPduType type = TPPduType::RUDPData;
    uint32_t number = 0;
    uint16_t length = 0;
};

struct CTPPduRUDPDataSplitFirst : CTPPduRUDPData {
    uint32_t total = 0; // bytes of the whole message

    static void fields(auto& m, auto&& io) { io(static_cast<CTPPduRUDPData&>(m), m.total); }
};

/// Real-time data, numbered for its channel.
struct CTPPduRUDPChannelData : CTPPduRUDPData {
    uint8_t channel = 0;

    static void fields(auto& m, auto&& io) { io(static_cast<CTPPduRUDPData&>(m), m.channel); }
};

struct CTPPduRUDPChannelDataSplitFirst : CTPPduRUDPChannelData {
    uint32_t total = 0;

    static void fields(auto& m, auto&& io) { io(static_cast<CTPPduRUDPChannelData&>(m), m.total); }
};

/// The receiver's word on what has arrived: a list of the numbers that are missing, or one number
/// that acknowledges. Channel 0 is the reliable series.
struct CTPPduNACK {
    TPPduType type = TPPduType::NACKList;
    uint8_t channel = 0;
    std::vector<uint32_t> numbers{}; // of a list
    uint32_t number = 0;             // channel 0: the next one expected; others: the last delivered
    uint8_t flag = 0;                // 0 asks for everything after the number again

    /// Of a longer list only the last 255 fit.
    static CTPPduNACK missing(uint8_t channel, std::vector<uint32_t> numbers) {
        if (numbers.size() > 255) numbers.erase(numbers.begin(), numbers.end() - 255);
        return {.channel = channel, .numbers = std::move(numbers)};
    }
    static CTPPduNACK acknowledge(uint8_t channel, uint32_t number) {
        return {.type = TPPduType::NACK, .channel = channel, .number = number, .flag = 1};
    }

    static void fields(auto& m, auto&& io) {
        io(m.type, m.channel);
        if (m.type == TPPduType::NACKList) io(counted<uint8_t>(m.numbers));
        else io(m.number, m.flag);
    }
};
