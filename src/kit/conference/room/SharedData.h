#pragma once

#include "kit/base/core/TextUtil.h"
#include "kit/conference/room/IVMSession.h"

// What rooms and sessions do alike with their values and tokens. Functions that tell the sink
// several things take a reference to its pointer, which any call may clear.

// A number travels as its decimal text, under a key with a prefix.
inline const std::string ROOM_NUMBER_PREFIX = "roomuserdata_value_";
inline const std::string SESSION_NUMBER_PREFIX = "sessuserdata_value_";

template <class Sink>
void tellUserData(Sink* const& sink, const std::string& numberPrefix,
                  const std::vector<CUserDataInfo>& entries) {
    for (const auto& [key, value] : entries) {
        if (!sink) return;
        if (key.starts_with(numberPrefix)) {
            sink->OnSetUserData(key.substr(numberPrefix.size()),
                                static_cast<int64_t>(leadingUnsigned(value)));
        } else {
            sink->OnSetUserData(key, value);
        }
    }
}

template <class Sink>
void tellTokens(Sink* const& sink, const std::vector<CTokenInfo>& tokens) {
    for (const CTokenInfo& token : tokens)
        if (sink) sink->OnTokenNotify(token.owner, {token.name, token.description, token.set});
}

/// The sink hears every answer to my own requests, but of others' requests only those that worked.
inline void tellTokenAnswer(ISharedDataSink* sink, NodeId me, NodeId owner, int result,
                            const MeetingToken& token) {
    if (!sink) return;
    if (owner == me) return sink->OnTokenConfirm(result, token);
    if (result == RESULT_OK) sink->OnTokenNotify(owner, token);
}
