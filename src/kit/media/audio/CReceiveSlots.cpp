/*
 * Shares out the voice engine's five receiving channels among the streams that arrive. Receive
 * finds or frees a slot by how loud the packet is, marks the slot as speaking and hands the packet
 * to Play, which turns it into plain RTP for the channel. TakeLevels counts the marks down again.
 * The channels live as long as this object, so the voice engine must outlive it.
 */
#include "kit/media/audio/CReceiveSlots.h"

#include <algorithm>
#include <utility>

#include "kit/base/core/CLogWrapper.h"
#include "kit/media/voice/IVOE_Engine.h"

namespace {

constexpr int reportedTicks = 4;
constexpr auto silentAfter = 800ms;

} // namespace

CReceiveSlots::CReceiveSlots(IVOE_Engine& voice) : voice_(voice) {
    for (Slot& slot : slots_) {
        voice_.CreateWriteChann(slot.channel);
        slot.counter.Start("webrtc_receive channel " + std::to_string(slot.channel), 3s);
    }
}

CReceiveSlots::~CReceiveSlots() {
    for (const Slot& slot : slots_) voice_.DeleteWriteChann(slot.channel);
}

bool CReceiveSlots::StartPlayout() {
    // Stops at the first channel that refuses; those after it aren't started.
    return std::ranges::all_of(slots_, [this](const Slot& slot) {
        voice_.SetRxNsFlag(slot.channel, true);
        return voice_.StartPlayout(slot.channel) == 0;
    });
}

void CReceiveSlots::StopPlayout() {
    for (const Slot& slot : slots_) voice_.StopPlayout(slot.channel);
}

int CReceiveSlots::Receive(std::span<const uint8_t> packet, uint32_t source) {
    const int level = levelOf(packet);
    Slot* slot = SlotFor({streamKeyOf(packet), source}, level);
    if (!slot) return -1;
    // Marks this level and those below it: at level 4 the entries 0 to 4 are renewed, so an entry
    // tells when the slot was last at least that loud.
    std::fill_n(slot->lastTimes.begin(), level + 1, steadyNow());
    slot->countdown = reportedTicks;
    slot->counter.Count();
    return Play(*slot, packet);
}

CReceiveSlots::Slot* CReceiveSlots::SlotFor(const Stream& stream, int level) {
    if (auto* own = std::ranges::find(slots_, stream, &Slot::stream); own != slots_.end()) {
        // The server has given the key to another speaker, whose legacy packets need a numbering
        // of their own.
        if (own->stream->source != stream.source) own->legacy = {};
        own->stream = stream;
        return own;
    }

    // An unused slot counts as silent for ever and is taken first. Otherwise a newcomer at level 6
    // can replace a voice that last reached 6 900 ms ago, even if it still murmurs at 2; after 700
    // ms it can't.
    const auto silence = [level, now = steadyNow()](const Slot& slot) {
        return slot.stream ? now - slot.lastTimes[level] : noTimeLimit;
    };
    Slot* slot = std::ranges::max_element(slots_, {}, silence);
    if (silence(*slot) <= silentAfter) return nullptr;
    slot->stream = stream;
    slot->legacy = {};
    // Renewing all levels keeps the newcomer in its slot for 800 ms, however loud the next one is.
    slot->lastTimes.fill(steadyNow());
    return slot;
}

int CReceiveSlots::Play(Slot& slot, std::span<const uint8_t> packet) {
    if (packet[0] >> 6 == 2) {
        const std::vector<AudioPacket> parts = slot.legacy.Split(packet);
        for (const AudioPacket& part : parts) voice_.ReceivedRTPPacket(slot.channel, part);
        return parts.empty() ? -1 : 0;
    }
    const AudioPacket plain = plainPacketOf(packet);
    // The plain form is 8 bytes shorter, so a kit packet needs 33 bytes to be played. A shorter
    // one is logged and still answered with 0.
    if (plain.size() >= shortestAudioPacket) return voice_.ReceivedRTPPacket(slot.channel, plain);
    logError("webrtc receive speex len ", plain.size(), "less then 25");
    return 0;
}

std::vector<CReceiveSlots::Level> CReceiveSlots::TakeLevels() {
    std::vector<Level> levels;
    for (Slot& slot : slots_) {
        if (slot.countdown == 0) continue;
        --slot.countdown;
        // The stream is set here, because Receive starts the countdown only after SlotFor has
        // assigned one.
        levels.push_back({slot.stream->source, voice_.GetOutputLevel(slot.channel)});
    }
    return levels;
}
