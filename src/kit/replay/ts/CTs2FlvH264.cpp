/*
 * Turns single H.264 units into packages: slices become frames with a length in front, and
 * parameter sets are remembered and joined into a configuration. Each new parameter set gives a
 * configuration again as soon as both kinds are there.
 */
#include "kit/replay/ts/CTs2FlvH264.h"

#include "kit/base/codec/AvcFormat.h"
#include "kit/base/core/Bytes.h"
#include "kit/replay/ts/CTsDemuxer.h"

namespace {

constexpr size_t longestConfiguration = 1024;

} // namespace

std::optional<MediaPackage> CTs2FlvH264::Transfer(int nalType, const std::string& unit) {
    if (unit.empty()) return {};
    if (nalType == CTsTag::Sps || nalType == CTsTag::Pps) {
        (nalType == CTsTag::Sps ? sps_ : pps_) = unit;
        return Configuration();
    }
    if (nalType != CTsTag::Slice && nalType != CTsTag::IdrSlice) return {};
    MediaPackage frame{
        0, nalType == CTsTag::Slice ? MediaPackage::InterFrame : MediaPackage::KeyFrame};
    // The length goes first as four bytes, highest first: 300 becomes 00 00 01 2C.
    for (const int shift : {24, 16, 8, 0}) frame.data += static_cast<char>(unit.size() >> shift);
    frame.data += unit;
    return frame;
}

std::optional<MediaPackage> CTs2FlvH264::Configuration() const {
    // Profile, compatibility and level are bytes 1 to 3 of the SPS, so a shorter one can't
    // describe the stream.
    if (sps_.size() < 4 || pps_.empty()) return {};
    std::string record(asText(avcRecord(asBytes(sps_), asBytes(pps_))));
    if (record.size() > longestConfiguration) return {};
    return MediaPackage{0, MediaPackage::AvcConfiguration, std::move(record)};
}
