#include "kit/replay/ts/CTs2FlvH264.h"

#include "kit/replay/ts/CTsDemuxer.h"

namespace {

constexpr size_t longestConfiguration = 1024;

void appendUnit(std::string& output, const std::string& unit, int lengthSize) {
    while (lengthSize-- > 0) output += static_cast<char>(unit.size() >> 8 * lengthSize);
    output += unit;
}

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
    appendUnit(frame.data, unit, 4);
    return frame;
}

std::optional<MediaPackage> CTs2FlvH264::Configuration() const {
    if (sps_.size() < 4 || pps_.empty()) return {};
    // Version, profile, compatibility, level, lengths of four bytes, one sequence set.
    std::string record{1, sps_[1], sps_[2], sps_[3], '\xFF', '\xE1'};
    appendUnit(record, sps_, 2);
    record += '\1';
    appendUnit(record, pps_, 2);
    if (record.size() > longestConfiguration) return {};
    return MediaPackage{0, MediaPackage::AvcConfiguration, std::move(record)};
}
