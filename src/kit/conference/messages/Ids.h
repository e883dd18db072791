#pragma once

#include <cstdint>

/// A user across conferences, as the site knows him. 0 is nobody.
enum class UserId : uint64_t {};

/// A user, or a part of the server, inside one conference, as the server numbers them. The low byte
/// tells a user's id in the room from his ids in its sessions.
enum class NodeId : uint32_t {};

/// Stands where a resource or a token has no owner.
inline constexpr NodeId NO_OWNER{0xFFFFFFFF};

constexpr uint64_t toNumber(UserId user) { return static_cast<uint64_t>(user); }
/// The number of a node is also the channel on which it is reached.
constexpr uint32_t toNumber(NodeId node) { return static_cast<uint32_t>(node); }

/// How data travels: its kind in the low byte, and any of the bits above.
enum class SendFlags : uint16_t {
    Command = 1,
    Voice = 2,
    OtherVoice = 3, // which the limits of sessions count
    KeyFrame = 4,
    Frame = 5,
    ModuleData = 6, // texts, drawings and the like
    VideoFormat = 8,
    QueuedMedia = 11, // waits for its way like voice

    Exempt = 0x0100,   // from the limits of sessions and transports
    Kept = 0x1000,     // the server also tells those who come later
    Xml = 0x4000,      // the data is an XML text, not a module message
    Reliable = 0x8000, // it also comes back to its sender
};

constexpr SendFlags operator|(SendFlags left, SendFlags right) {
    return SendFlags{static_cast<uint16_t>(static_cast<int>(left) | static_cast<int>(right))};
}
constexpr SendFlags& operator|=(SendFlags& flags, SendFlags more) { return flags = flags | more; }

constexpr bool hasAny(SendFlags flags, SendFlags bits) {
    return (static_cast<int>(flags) & static_cast<int>(bits)) != 0;
}

constexpr SendFlags kindOf(SendFlags flags) {
    return SendFlags{static_cast<uint8_t>(static_cast<int>(flags))};
}
constexpr bool isVoice(SendFlags flags) {
    return kindOf(flags) == SendFlags::Voice || kindOf(flags) == SendFlags::OtherVoice;
}
constexpr bool isVideo(SendFlags flags) {
    const SendFlags kind = kindOf(flags);
    return kind == SendFlags::KeyFrame || kind == SendFlags::Frame ||
           kind == SendFlags::VideoFormat;
}
