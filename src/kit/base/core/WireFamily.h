#pragma once

#include <memory>
#include <span>

#include "kit/base/core/WireMessage.h"

// Messages that share a header, whose type tells them apart, are a family:
//
//     struct Hello {
//         static constexpr uint16_t type = 1; // the header's: it isn't among the fields
//         ...
//     };
//     struct Greetings {
//         using Header = WireHeader<uint16_t>;
//         using Members = WireMembers<Hello, Goodbye>;
//         static constexpr WireRules rules{.factory = "GreetingPdu::DecodePdu"};
//     };
//     using GreetingPdu = WirePdu<Greetings>;
//
// A message that serves several types lists them in `static constexpr uint16_t types[]` and has a
// plain member `type`. One with `static constexpr int failure` fails with that code of its own.
// With `extern template class WirePdu<Greetings>` the field lists are compiled in one file only.

/// A header that is nothing but the type. An empty package counts as the type `none`.
template <std::unsigned_integral Type, Type none = 0>
struct WireHeader {
    Type type = none;
};

template <class... Messages>
struct WireMembers : std::type_identity<Messages>... {};

struct WireRules {
    const char* factory;            // its name in the log
    int unknown = RESULT_NOT_FOUND; // for a type that no member has
    int failure = RESULT_FAILURE;   // for fields that can't be read or written
};

/// What a family knows of a member.
struct WireKind {
    void* (*make)(uint32_t type);
    void (*destroy)(void* message);
    void (*walk)(void* message, WireIo& io);
    uint32_t (*channel)(const void* message) = nullptr;
    int failure = 0; // 0: the family's

    template <class Message>
    static constexpr bool Has(uint32_t type) {
        if constexpr (requires { Message::types; }) {
            for (const uint32_t each : Message::types)
                if (each == type) return true;
            return false;
        } else {
            return Message::type == type;
        }
    }
};

/// The members of a family, found by their type.
class WireKinds {
public:
    template <class... Messages>
    explicit WireKinds(WireMembers<Messages...>) {
        static constexpr WireKind kinds[] = {KindOf<Messages>()...};
        static constexpr std::span<const uint16_t> types[] = {TypesOf<Messages>()...};
        Index(kinds, types);
    }

    const WireKind* Find(uint32_t type) const;
    std::vector<uint16_t> GetTypes() const;

private:
    template <class Message>
    static constexpr uint16_t onlyType[] = {Message::type};

    template <class Message>
    static constexpr std::span<const uint16_t> TypesOf() {
        if constexpr (requires { Message::types; }) return Message::types;
        else return onlyType<Message>;
    }

    template <class Message>
    static void* Make([[maybe_unused]] uint32_t type) {
        auto* message = new Message;
        if constexpr (requires { Message::types; }) message->type = type;
        return message;
    }

    template <class Message>
    static void Destroy(void* message) {
        delete static_cast<Message*>(message);
    }

    template <class Message>
    static uint32_t Channel(const void* message) {
        return static_cast<const Message*>(message)->channel;
    }

    template <class Message>
    static constexpr WireKind KindOf() {
        WireKind kind{&Make<Message>, &Destroy<Message>, &WireRecord::Walk<Message>};
        if constexpr (requires { &Message::channel; }) kind.channel = &Channel<Message>;
        if constexpr (requires { Message::failure; }) kind.failure = Message::failure;
        return kind;
    }

    void Index(std::span<const WireKind> kinds, const std::span<const uint16_t>* types);

    struct Entry {
        uint16_t type;
        const WireKind* kind;
    };
    std::vector<Entry> entries_; // sorted
};

/// The part of WirePdu that is the same for all families.
class WirePduBase {
public:
    explicit operator bool() const { return message_ != nullptr; }
    uint16_t GetType() const { return type_; }
    /// The member `channel`, by which the message finds its receiver; 0 when it has none.
    uint32_t GetChannelId() const;

protected:
    int Decode(const WireKinds& kinds, const WireRules& rules, uint16_t type, int headerResult,
               CDataPackage& package);
    static int Encode(const WireKinds& kinds, const WireRules& rules, WireRecord header,
                      uint16_t type, const void* message, CDataPackage& package);
    void Adopt(const WireKind* kind, uint16_t type, void* message);

    const void* GetMessage() const { return message_.get(); }

private:
    std::shared_ptr<const void> message_;
    const WireKind* kind_ = nullptr;
    uint16_t type_ = 0;
};

template <class Message, class Family>
concept WireMemberOf = std::is_base_of_v<std::type_identity<Message>, typename Family::Members>;

/// Any message of a family, or none. Copies share the message, which no longer changes.
template <class Family>
class WirePdu : public WirePduBase {
public:
    WirePdu() = default;
    template <WireMemberOf<Family> Message>
    explicit WirePdu(Message message) {
        const uint16_t type = message.type;
        Adopt(GetKinds().Find(type), type, new Message(std::move(message)));
    }

    /// Leaves in the package what follows the last field. After a failure there is no message.
    static int DecodePdu(CDataPackage& package, WirePdu& pdu);

    /// Makes the package the header and the message.
    template <WireMemberOf<Family> Message>
    static int Encode(const Message& message, CDataPackage& package) {
        return EncodeAs(message.type, &message, package);
    }
    int Encode(CDataPackage& package) const { return EncodeAs(GetType(), GetMessage(), package); }

    /// The message, or null when it has another type.
    template <WireMemberOf<Family> Message>
    const Message* As() const {
        if (!WireKind::Has<Message>(GetType())) return nullptr;
        return static_cast<const Message*>(GetMessage());
    }

    /// Calls the handler that takes this message, and says whether there was one:
    /// pdu.Dispatch(this, &CRoom::HandleLock, &CRoom::HandleRoster)
    template <class Owner, class... Results, class... Classes, class... Messages>
    bool Dispatch(Owner* owner, Results (Classes::*... handlers)(const Messages&)) const {
        return ((As<Messages>() && (void((owner->*handlers)(*As<Messages>())), true)) || ...);
    }

    /// pdu.Dispatch([&](const Hello& hello) { ... }, [&](const Goodbye&) { ... })
    template <class... Handlers>
    requires(std::is_class_v<Handlers> && ...)
    bool Dispatch(const Handlers&... handlers) const {
        return (Call(handlers, &Handlers::operator()) || ...);
    }

    static const WireKinds& GetKinds();

private:
    static int EncodeAs(uint16_t type, const void* message, CDataPackage& package);

    template <class Handler, class Result, class Message>
    bool Call(const Handler& handler, Result (Handler::*)(const Message&) const) const {
        const Message* message = As<Message>();
        if (message) static_cast<void>(handler(*message));
        return message;
    }
};

template <class Family>
int WirePdu<Family>::DecodePdu(CDataPackage& package, WirePdu& pdu) {
    typename Family::Header header;
    const int result = decodeMessage(header, package);
    return pdu.Decode(GetKinds(), Family::rules, header.type, result, package);
}

template <class Family>
int WirePdu<Family>::EncodeAs(uint16_t type, const void* message, CDataPackage& package) {
    typename Family::Header header;
    header.type = type;
    return WirePduBase::Encode(GetKinds(), Family::rules, WireRecord::Of(header), type, message,
                               package);
}

template <class Family>
const WireKinds& WirePdu<Family>::GetKinds() {
    // Never destroyed: threads may still decode while the process ends.
    static const WireKinds& kinds = *new WireKinds(typename Family::Members{});
    return kinds;
}
