/*
 * Rewrites H.264 units that stand behind their lengths as units behind start codes. A
 * configuration must come first: its two parameter sets are kept in parameters_ and put before the
 * slices of each FrameWithParameters. The result lives in output_, which the next frame reuses.
 */
#include "kit/replay/codec/CFlvToH264.h"

#include <algorithm>

#include "kit/base/codec/AvcFormat.h"
#include "kit/base/core/CLogWrapper.h"

namespace {

// Types 1 to 5 carry picture data. Parameter sets and other extras inside a frame are left out.
bool isSlice(Bytes unit) {
    const int type = unit.empty() ? 0 : unit[0] & 0x1F;
    return type >= 1 && type <= 5;
}

} // namespace

Bytes CFlvToH264::Convert(Mode mode, Bytes payload) {
    if (mode == Configuration) {
        ParseConfig(payload);
        return {};
    }
    if (mode == FrameWithParameters && parameters_.empty()) {
        logError("CFlvToH264::Convert, no configuration");
        return {};
    }
    output_.clear();
    if (mode == FrameWithParameters) output_ = parameters_;
    // Remembers where the parameter sets end, so that parameter sets without a slice behind them
    // count as a failure.
    const size_t head = output_.size();
    while (!payload.empty())
        if (const Bytes unit = takeUnit(payload, 4); isSlice(unit))
            appendWithStartCode(output_, unit);
    if (output_.size() > head) return output_;
    logError("CFlvToH264::Convert, no whole slice");
    return {};
}

void CFlvToH264::ParseConfig(Bytes record) {
    parameters_.clear();
    // Six bytes stand before the sequence parameter set, and a count before the picture set.
    for (const size_t before : {6, 1}) {
        record = record.subspan(std::min(before, record.size()));
        const Bytes set = takeUnit(record, 2);
        if (set.empty()) {
            logError("CFlvToH264::ParseConfig, a parameter set is missing");
            // Drops the first set as well, so that frames never get half a configuration.
            return parameters_.clear();
        }
        appendWithStartCode(parameters_, set);
    }
}
