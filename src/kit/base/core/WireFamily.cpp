/*
 * Looks up a message's kind by its type number and works through the kind's function pointers, so
 * one compiled body serves all families. WireKinds builds its table once, in its constructor, and
 * the lookups rely on its order. Decoding makes an empty message of the right kind and fills it
 * from the package; encoding writes the header and the message into one new package.
 */
#include "kit/base/core/WireFamily.h"

#include <algorithm>
#include <cassert>

namespace {

int failureOf(const WireKind& kind, const WireRules& rules) {
    return kind.failure != 0 ? kind.failure : rules.failure;
}

} // namespace

// Both arrays run in parallel, one span of types for each kind, and a kind with several types gets
// several entries. The entries point into kinds, which must outlive the table.
void WireKinds::Index(std::span<const WireKind> kinds, const std::span<const uint16_t>* types) {
    for (const WireKind& kind : kinds)
        for (const uint16_t type : *types++) entries_.push_back({type, &kind});
    std::ranges::sort(entries_, {}, &Entry::type);
    assert(std::ranges::adjacent_find(entries_, {}, &Entry::type) == entries_.end());
}

const WireKind* WireKinds::Find(uint32_t type) const {
    const auto entry = std::ranges::lower_bound(entries_, type, {}, &Entry::type);
    return entry != entries_.end() && entry->type == type ? entry->kind : nullptr;
}

std::vector<uint16_t> WireKinds::GetTypes() const {
    std::vector<uint16_t> types;
    types.reserve(entries_.size());
    for (const Entry& entry : entries_) types.push_back(entry.type);
    return types;
}

uint32_t WirePduBase::GetChannelId() const {
    return message_ && kind_->channel ? kind_->channel(message_.get()) : 0;
}

int WirePduBase::Decode(const WireKinds& kinds, const WireRules& rules, uint16_t type,
                        int headerResult, CDataPackage& package) {
    int result = rules.unknown;
    if (const WireKind* kind = kinds.Find(type)) {
        void* message = kind->make(type);
        // Takes ownership before decoding, so that the reset below frees a half-read message.
        Adopt(kind, type, message);
        if (headerResult == RESULT_OK && wireDecode({message, kind->walk}, package) == RESULT_OK)
            return RESULT_OK;
        result = failureOf(*kind, rules);
    }
    *this = {};
    // A family may set its unknown code to RESULT_OK: such a type then leaves an empty pdu without
    // a log line.
    if (result != RESULT_OK) logInfo(rules.factory, ", can't decode this pdu, type= ", type);
    return result;
}

int WirePduBase::Encode(const WireKinds& kinds, const WireRules& rules, WireRecord header,
                        uint16_t type, const void* message, CDataPackage& package) {
    const WireKind* kind = kinds.Find(type);
    if (!kind || !message) return assertFailed("pdu", RESULT_INVALID_ARGUMENT);
    const int result = wireEncode({header, {const_cast<void*>(message), kind->walk}}, package);
    return result == RESULT_OK ? RESULT_OK : failureOf(*kind, rules);
}

void WirePduBase::Adopt(const WireKind* kind, uint16_t type, void* message) {
    message_ = std::shared_ptr<void>(message, kind->destroy);
    kind_ = kind;
    type_ = type;
}
