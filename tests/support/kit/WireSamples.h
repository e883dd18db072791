#pragma once

#include <gmock/gmock.h>

#include <algorithm>

#include "kit/base/core/WireFamily.h"

/// "6E 00 'text' 01": bytes in hexadecimal, and texts as they stand.
std::string bytesOf(std::string_view spelling);

/// A message with something in every field.
struct WireSample {
    std::string bytes;
    size_t tailLength = 0;
};

/// With numbers that all differ, that are all 0 and that have all bits set, so that fields which
/// depend on others come out both ways. Lists have two elements.
std::vector<WireSample> wireSamples(WireRecord header, const WireKind& kind, uint16_t type);

template <class Family>
std::vector<WireSample> wireSamples(uint16_t type) {
    typename Family::Header header;
    header.type = type;
    return wireSamples(WireRecord::Of(header), *WirePdu<Family>::GetKinds().Find(type), type);
}

template <class Pdu>
std::string encoded(const auto& message) {
    CDataPackage package;
    EXPECT_EQ(Pdu::Encode(message, package), RESULT_OK);
    return package.FlattenPackage();
}

template <class Pdu>
Pdu decoded(std::string_view bytes) {
    CDataPackage package = CDataPackage::View(bytes.data(), bytes.size());
    Pdu pdu;
    const int result = Pdu::DecodePdu(package, pdu);
    EXPECT_TRUE(result == RESULT_OK || !pdu);
    return pdu;
}

/// Every member comes back as it went and, but for the forgiving types, is refused wherever it is
/// cut before its tail.
template <class Family>
void expectSoundFamily(const std::vector<uint16_t>& forgiving = {}) {
    using Pdu = WirePdu<Family>;
    for (const uint16_t type : Pdu::GetKinds().GetTypes()) {
        for (const auto& [bytes, tailLength] : wireSamples<Family>(type)) {
            const Pdu pdu = decoded<Pdu>(bytes);
            ASSERT_TRUE(pdu) << "type " << type;
            EXPECT_EQ(pdu.GetType(), type);
            CDataPackage again;
            EXPECT_EQ(pdu.Encode(again), RESULT_OK) << "type " << type;
            EXPECT_EQ(again.FlattenPackage(), bytes) << "type " << type;

            if (std::ranges::count(forgiving, type) > 0) continue;
            for (size_t length = 0; length < bytes.size() - tailLength; ++length)
                EXPECT_FALSE(decoded<Pdu>(bytes.substr(0, length))) << type << " cut at " << length;
        }
    }
}
