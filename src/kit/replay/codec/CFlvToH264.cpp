#include "kit/replay/codec/CFlvToH264.h"

#include <algorithm>

#include "kit/base/codec/AvcFormat.h"
#include "kit/base/core/CLogWrapper.h"

Bytes CFlvToH264::Convert(Mode mode, Bytes payload) {
    if (mode == Configuration) {
        ParseConfig(payload);
        return {};
    }
    Bytes unit;
    while (!payload.empty()) unit = takeUnit(payload, 4);
    if (unit.empty() || (mode == FrameWithParameters && parameters_.empty())) {
        logError("CFlvToH264::Convert, no ", unit.empty() ? "whole unit" : "configuration");
        return {};
    }
    output_.clear();
    if (mode == FrameWithParameters) output_ = parameters_;
    appendWithStartCode(output_, unit);
    return output_;
}

void CFlvToH264::ParseConfig(Bytes record) {
    parameters_.clear();
    // Six bytes stand before the sequence parameter set, and a count before the picture set.
    for (const size_t before : {6, 1}) {
        record = record.subspan(std::min(before, record.size()));
        const Bytes set = takeUnit(record, 2);
        if (set.empty()) {
            logError("CFlvToH264::ParseConfig, a parameter set is missing");
            return parameters_.clear();
        }
        appendWithStartCode(parameters_, set);
    }
}
