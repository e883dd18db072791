#pragma once

#include "kit/conference/messages/Records.h"

// What several messages look like that differ only by their type:
//
//     using CVmSvrSessAppData = RoutedAppData<1015>;
//
// Most bear the id of their sender, and a channel, which is whoever they are for unless the message
// says otherwise.

/// The modules of a room have messages of this shape, too.
template <uint16_t Type>
struct pdu_value {
    static constexpr uint16_t type = Type;
    uint32_t value = 0;
};

template <uint16_t Type>
struct TextAndValue {
    static constexpr uint16_t type = Type;
    std::string text{};
    uint32_t value = 0;
};

template <uint16_t Type>
struct RoutedNotice {
    static constexpr uint16_t type = Type;
    NodeId srcId{};
    uint32_t channel = 0;
};

template <uint16_t Type>
struct RoutedValue {
    static constexpr uint16_t type = Type;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value = 0;
};

template <uint16_t Type>
struct RoutedValues {
    static constexpr uint16_t type = Type;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
};

template <uint16_t Type>
struct RoutedText {
    static constexpr uint16_t type = Type;
    NodeId srcId{};
    uint32_t channel = 0;
    std::string text{};
};

template <uint16_t Type>
struct RoutedData {
    static constexpr uint16_t type = Type;
    NodeId srcId{};
    uint32_t channel = 0;
    CDataPackage data{};
};

template <uint16_t Type>
struct RoutedAppData {
    static constexpr uint16_t type = Type;
    NodeId srcId{};
    uint32_t channel = 0;
    SendFlags flags{};
    CDataPackage data{};
};

template <uint16_t Type>
struct ResourceUpdates {
    static constexpr uint16_t type = Type;
    NodeId srcId{};
    uint32_t channel = 0;
    std::vector<ResourceUpdateItem> updates{};
};

template <uint16_t Type>
struct UserData {
    static constexpr uint16_t type = Type;
    NodeId srcId{};
    uint32_t channel = 0;
    std::string key{};
    std::string value{};
};

template <uint16_t Type>
struct UserDataList {
    static constexpr uint16_t type = Type;
    NodeId srcId{};
    uint32_t channel = 0;
    std::vector<CUserDataInfo> entries{};
};

template <uint16_t Type>
struct TokenList {
    static constexpr uint16_t type = Type;
    NodeId srcId{};
    uint32_t channel = 0;
    std::vector<CTokenInfo> tokens{};
};

template <uint16_t Type>
struct TokenRequest {
    static constexpr uint16_t type = Type;
    NodeId srcId{};
    uint32_t channel = 0;
    NodeId ownerId{}; // NO_OWNER unless the client owns the token
    std::string tokenName{};
    std::string desc{};
    bool setOrRemove = false;

    static void fields(auto& m, auto&& io) {
        io(m.srcId, m.channel, m.ownerId, m.tokenName, m.desc, trueIfOne<uint32_t>(m.setOrRemove));
    }
};
