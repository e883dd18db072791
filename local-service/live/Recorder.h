#pragma once

#include <algorithm>
#include <span>

#include "kit/room/module/ModuleBytes.h"
#include "local-service/live/Conference.h"

namespace local::live {

/// None when the bytes are another message, or no whole one.
template <class Message>
std::optional<Message> read(const std::string& bytes) {
    Message message;
    if (moduleTypeOf(bytes) != Message::type || !fromBytes(bytes, message)) return std::nullopt;
    return message;
}

/// Keeps what went to all. A latecomer gets all of it, somebody who is back what he may have
/// missed.
class Recorder : public Module {
public:
    Recorder(ScopeId session, Conference& conference)
        : session_(session), conference_(conference) {}

    UserId ownerOf(const Member& from, const std::string& bytes) const override {
        const UserId me = from.user.userId;
        const auto [author, thing] = claimOf(bytes);
        const UserId owner = author.value_or(me);
        return owner != me || thing.empty() ? owner : beginnerOf(thing).value_or(me);
    }

    void onRegister(const Member& member) override {
        // Who is back under another id has still said what he said.
        for (Entry& entry : entries_)
            if (entry.user == member.user.userId) entry.sender = member.id(session_);
        const auto missed = missedBy(member);
        for (const Entry& entry : entries_)
            if (concerns(member, entry, &entry >= missed.data())) replay(member, entry);
    }
    void onLeave(const Member& member) override {
        auto& heard = heard_[member.user.userId];
        heard = std::max(heard, member.heard);
    }
    void onBroadcast(const Member& from, SendFlags flags, const std::string& bytes) override {
        entries_.push_back({from.user.userId, from.id(session_), flags, bytes});
    }

protected:
    struct Entry {
        UserId user;
        NodeId sender;
        SendFlags flags;
        std::string bytes;
        CTimeValueWrapper time = steadyNow();
    };

    /// In whose name a message speaks, when it says so, and the id of what it begins or changes.
    struct Claim {
        std::optional<UserId> author{};
        std::string thing{};
    };
    virtual Claim claimOf(const std::string& /*bytes*/) const { return {}; }

    /// Whether he is told of it, who has just come or is back.
    virtual bool concerns(const Member&, const Entry&, bool isMissed) const { return isMissed; }

    std::optional<UserId> beginnerOf(const std::string& thing) const {
        for (const Entry& entry : entries_) {
            const Claim claim = claimOf(entry.bytes);
            if (claim.thing == thing) return claim.author.value_or(entry.user);
        }
        return std::nullopt;
    }

    std::span<const Entry> missedBy(const Member& member) {
        auto& heard = heard_[member.user.userId];
        if (!member.returned) heard = {};
        return {std::ranges::lower_bound(entries_, heard, {}, &Entry::time), entries_.end()};
    }
    virtual void replay(const Member& to, const Entry& entry) const {
        to.send(CVmSvrSessAppData{conference_.signature(to, session_, entry.sender),
                                  conference_.channelOf(session_), entry.flags,
                                  CDataPackage::Copy(entry.bytes)});
    }
    void answer(const Member& to, const std::optional<std::string>& bytes) const {
        if (!bytes) return;
        to.send(CVmSvrSessAppData{conference_.signature(to, session_, conference_.signature()),
                                  to.channel(session_), SendFlags::Command,
                                  CDataPackage::Copy(*bytes)});
    }
    void tellAll(const auto& message) const {
        if (const auto bytes = toBytes(message))
            conference_.sendToAll(session_, conference_.signature(), *bytes);
    }

    const ScopeId session_;
    Conference& conference_;
    std::vector<Entry> entries_;

private:
    std::map<UserId, CTimeValueWrapper> heard_; // until when, at least
};

} // namespace local::live
