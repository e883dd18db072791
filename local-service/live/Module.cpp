/*
 * Says for each session what is kept of its messages, who may count as their sender, and what a
 * newcomer is sent. makeModule() chooses the class by session. All but LiveOnDemand build on
 * Recorder: they work on its entries_, pass a broadcast to Recorder::onBroadcast to have it kept,
 * and override claimOf, ownerOf or concerns where their messages need another rule. Desktop,
 * Videos and LiveOnDemand have state of their own besides, namely the present sharer, the main
 * video and the players.
 */
#include "local-service/live/Module.h"

#include <zlib.h>

#include "kit/base/core/Xml.h"
#include "kit/conference/messages/AvModuleMessages.h"
#include "kit/conference/messages/LiveOnDemandMessages.h"
#include "kit/room/chat/ChatMessages.h"
#include "kit/room/desktop/AsMessages.h"
#include "kit/room/files/FtMessages.h"
#include "kit/room/lod/ModuleLod.h"
#include "kit/room/qa/QaMessages.h"
#include "kit/room/vote/VoteMessages.h"
#include "local-service/live/Documents.h"

namespace local::live {
namespace {

UserId userIn(const xml::Element* element, const char* attribute) {
    return UserId{xml::number<uint64_t>(element, attribute)};
}

/// The room's own messages, of which latecomers hear those that are to be kept. A latecomer can't
/// tell who an absent sender was, so only what somebody said who leads the class is kept.
class Announcements final : public Recorder {
public:
    using Recorder::Recorder;

    void onBroadcast(const Member& from, SendFlags flags, const std::string& bytes) override {
        // Comes first, so that a message from anybody else neither is kept nor removes the music
        // entry.
        if (!conference_.rights().leads(from)) return;
        if (isAboutMusic(bytes)) // one piece is played at a time
            std::erase_if(entries_, [](const Entry& kept) { return isAboutMusic(kept.bytes); });
        // The older music entry is gone by now even when the new message isn't to be kept. After
        // two "playmusic" and a "stopmusic", at most the last is left.
        if (hasAny(flags, SendFlags::Kept)) Recorder::onBroadcast(from, flags, bytes);
    }

private:
    static bool isAboutMusic(const std::string& bytes) {
        const std::string type = xml::attribute(xml::parse(bytes).get(), "type");
        return type == "playmusic" || type == "stopmusic";
    }

    void replay(const Member& to, const Entry& entry) const override {
        to.send(CVmSvrRoomappData{conference_.signature(to, session_, entry.sender),
                                  conference_.channelOf(session_), entry.flags,
                                  CDataPackage::Copy(entry.bytes)});
    }
};

class Chat final : public Recorder {
public:
    using Recorder::Recorder;

    /// All of it each time: whoever comes again, also under another id, then knows what is new.
    void onRegister(const Member& member) override {
        // Of 70000 lines the first 4465 are left out. A line of more than 32766 bytes is skipped
        // too, but still takes one of the 65535 places.
        constexpr size_t mostLines = 0xffff, longestLine = 0x7ffe;
        pdu_chat_cache cache;
        uint32_t number = 0;
        // Only lines that are sent are counted, so the numbers run from 1 without gaps.
        for (const Entry& entry : std::span(entries_).last(std::min(entries_.size(), mostLines)))
            if (entry.bytes.size() <= longestLine) cache.entries.push_back({++number, entry.bytes});
        if (number > 0) answer(member, toBytes(cache));
    }

    /// A latecomer knows the writer only by what the line says.
    void onBroadcast(const Member& from, SendFlags flags, const std::string& bytes) override {
        const auto line = xml::parse(bytes);
        // Id, name and role must all agree with the sender. Whoever leads the class may also write
        // lines under another name.
        const bool isHis = userIn(line.get(), "senderId") == from.user.userId &&
                           xml::attribute(line.get(), "sender") == from.user.name &&
                           xml::number<uint32_t>(line.get(), "senderRole") == from.user.role;
        if (isHis || conference_.rights().leads(from)) Recorder::onBroadcast(from, flags, bytes);
    }
};

class Questions final : public Recorder {
public:
    using Recorder::Recorder;

    void onRegister(const Member&) override {} // he asks for the history himself

    void onRequest(const Member& from, const std::string& bytes) override {
        if (const auto request = read<pdu_qa_history_request>(bytes))
            return sendHistory(from, request->value);
        auto asked = read<pdu_qa_question>(bytes);
        if (!asked) return;
        // One counter serves the whole session, so two askers don't get the same number. The
        // numbered form is both recorded and sent, and the history agrees with what was seen live.
        asked->question.serial = ++serial_;
        const std::string numbered = *toBytes(*asked);
        onBroadcast(from, SendFlags::Command, numbered);
        conference_.sendToAll(session_, from.id(session_), numbered);
    }

private:
    // Questions and answers name their owner and their own id. Publishing names only the question
    // it is about, a request for the history claims nothing, and the rest is put under EVERYONE,
    // so that it is nobody's own.
    Claim claimOf(const std::string& bytes) const override {
        if (const auto asked = read<pdu_qa_question>(bytes))
            return {asked->question.ownerId, asked->question.id};
        if (const auto given = read<pdu_qa_answer>(bytes))
            return {given->answer.ownerId, given->answer.id};
        if (const auto shown = read<pdu_qa_publish>(bytes)) return {{}, shown->asked.question.id};
        if (read<pdu_qa_history_request>(bytes)) return {};
        return {EVERYONE};
    }

    void sendHistory(const Member& to, uint32_t highestHeld) {
        // A new server starts at 0. If a member already holds questions up to 12, the next one
        // gets 13 and not a number he knows.
        serial_ = std::max(serial_, highestHeld); // it may be from the server before this one
        std::string plain;
        // The messages are strung together without separators. Notices of type
        // pdu_qa_replying_text are of no use later and are left out.
        for (const Entry& entry : missedBy(to))
            if (moduleTypeOf(entry.bytes) != pdu_qa_replying_text::type) plain += entry.bytes;
        if (plain.empty()) return;

        // compressBound gives the most that the result can take. compress then writes the real
        // length back, and the buffer is cut to it.
        uLongf length = compressBound(plain.size());
        std::string packed(length, '\0');
        if (compress(reinterpret_cast<Bytef*>(packed.data()), &length,
                     reinterpret_cast<const Bytef*>(plain.data()), plain.size()) != Z_OK)
            return;
        packed.resize(length);
        // The length before packing goes along, because zlib's way of unpacking in one call needs
        // a buffer of that size.
        answer(to, toBytes(pdu_qa_history{static_cast<uint32_t>(plain.size()), std::move(packed)}));
    }

    uint32_t serial_ = 0;
};

class Votes final : public Recorder {
public:
    using Recorder::Recorder;

private:
    // Tells whose a vote message is. An answer belongs to the voter and has no id of its own here,
    // while other commands below CARD_CMD_PUBLISH belong to the vote's owner under its id.
    Claim claimOf(const std::string& bytes) const override {
        const auto vote = read<pdu_vote_command>(bytes);
        if (!vote) return {EVERYONE};
        // The two kinds of answer are tested first, so the comparison by number below can't catch
        // them.
        if (vote->command == VOTE_CMD_FEEDBACK || vote->command == CARD_CMD_SUBMIT)
            return {voterIn(*vote)};
        if (vote->command >= CARD_CMD_PUBLISH) return {EVERYONE};
        return {vote->owner, vote->id};
    }

    /// An answer may have gone into a connection that had died. So whoever is back is asked again
    /// what is still open, unless he has answered it.
    bool concerns(const Member& member, const Entry& entry, bool isMissed) const override {
        const auto asked = read<pdu_vote_command>(entry.bytes);
        const bool isCard = asked && asked->command == CARD_CMD_PUBLISH;
        // Only cards and pushed web pages can be asked again. For the rest it counts whether the
        // member missed them.
        if (!isCard && !(asked && asked->command == VOTE_CMD_PUSHWEB)) return isMissed;
        // Nobody is asked again what he has asked himself.
        bool isOpen = entry.user != member.user.userId;
        // Walks on from the entry's own place, so it has to be a reference into entries_ and not a
        // copy.
        for (const Entry& later : std::span(&entry + 1, std::to_address(entries_.end()))) {
            const auto vote = read<pdu_vote_command>(later.bytes);
            if (!vote) continue;
            const bool isAnswer =
                vote->command == VOTE_CMD_FEEDBACK || vote->command == CARD_CMD_SUBMIT;
            // His own answer settles it, even if he missed the question.
            if (vote->id == asked->id && isAnswer && later.user == member.user.userId) return false;
            // Answers by others leave the question open. Another command with its id closes it,
            // and so does a newer card if it is a card. Say card 4 is out and only A has answered:
            // B, coming back, is asked again. Once card 5 is out, he gets card 4 only if he missed
            // it.
            isOpen &= isAnswer ||
                      (vote->id != asked->id && !(isCard && vote->command == CARD_CMD_PUBLISH));
        }
        return isMissed || isOpen;
    }

    /// It may be named in several places. Where these differ, the vote is nobody's own.
    static std::optional<UserId> voterIn(const pdu_vote_command& vote) {
        // Collects the owner and each "userid" of the modules and their commands. The set drops
        // repetitions, and an id that isn't given is erased below.
        std::set<UserId> named{vote.owner};
        for (const auto& module : xml::parseAll(vote.xml)) {
            named.insert(userIn(module.get(), "userid"));
            for (const xml::Element* command : xml::children(module.get(), "command"))
                named.insert(userIn(command, "userid"));
        }
        named.erase(UserId{});
        // Owner 7 with "userid" 7 gives 7, while 7 with 8 gives EVERYONE. When no place names
        // anybody the result is empty, which leaves the author open.
        if (named.size() > 1) return EVERYONE;
        return named.empty() ? std::nullopt : std::optional(*named.begin());
    }
};

class Files final : public Recorder {
public:
    using Recorder::Recorder;

private:
    // An offer and its withdrawal name the same handle, which ties them together. Only the offer
    // says whose it is.
    Claim claimOf(const std::string& bytes) const override {
        if (const auto offer = read<pdu_ft_offer>(bytes))
            return {offer->owner, std::to_string(offer->handle)};
        const auto withdrawal = read<pdu_ft_withdraw>(bytes);
        return {{}, withdrawal ? std::to_string(withdrawal->handle) : ""};
    }
};

/// A latecomer learns who shares his desktop and how it is coded. The next key frame is the
/// sharer's business.
class Desktop final : public Recorder {
public:
    using Recorder::Recorder;

    UserId ownerOf(const Member& from, const std::string&) const override {
        // Compared by address, so only the member who shares at present speaks in his own name.
        return &from == sharer_ ? from.user.userId : EVERYONE;
    }

    void onRegister(const Member& member) override {
        // The entries aren't cleared when sharing ends, so this test is what keeps them from
        // latecomers.
        if (!sharer_) return;
        for (const Entry& entry : entries_) replay(member, entry);
    }

    void onLeave(const Member& member) override {
        if (&member != sharer_) return;
        // The pointer must not outlive the member. He can't send the end himself any more, so all
        // are told in his place.
        sharer_ = nullptr;
        tellAll(pdu_as_command{AS_CMD_END});
    }

    void onBroadcast(const Member& from, SendFlags flags, const std::string& bytes) override {
        const auto message = read<pdu_as_command>(bytes);
        if (!message) return;
        const AsCommand code = message->command;
        if (code == AS_CMD_END && &from == sharer_) sharer_ = nullptr;
        // A repeated BEGIN from the present sharer changes nothing. One from somebody else takes
        // over without waiting for an END.
        if ((code != AS_CMD_BEGIN && code != AS_CMD_BEGIN_FLAGGED) || &from == sharer_) return;
        sharer_ = &from;
        // Replaces all entries, so nothing of the sharer before is left. The first entry is now
        // this BEGIN, which onOtherData relies on.
        entries_ = {{from.user.userId, from.id(session_), flags, bytes}};
    }

    void onOtherData(const Member& from, SendFlags flags, const CDataPackage& data) override {
        if (&from != sharer_ || kindOf(flags) != SendFlags::VideoFormat) return;
        // Keeps the BEGIN and drops an older format, so there are at most two entries. There is at
        // least one, because sharer_ is only set together with entries_.
        entries_.resize(1);
        entries_.push_back({from.user.userId, from.id(session_), flags, data.FlattenPackage()});
    }

private:
    const Member* sharer_ = nullptr;
};

/// Tells all, latecomers too, which video somebody has made the main one.
class Videos final : public Recorder {
public:
    using Recorder::Recorder;

    // What clients send here counts as nobody's own. They learn of the main video by the server's
    // notice instead.
    UserId ownerOf(const Member&, const std::string&) const override { return EVERYONE; }

    void onRegister(const Member& member) override {
        if (!active_.empty()) answer(member, active_);
    }

    void onBroadcast(const Member&, SendFlags, const std::string& bytes) override {
        CDataPackage package = CDataPackage::View(bytes.data(), bytes.size());
        CVmAvModulePduBase pdu;
        if (CVmAvModulePduBase::DecodePdu(package, pdu) != RESULT_OK) return;
        const auto* request = pdu.As<CVmAvModuleAvActiveNotify_rqst>();
        // Acting on only one of the two keeps the notice from going out twice.
        if (!request || request->value == 0) return; // each is sent twice

        const CVmAvModuleAvActiveNotify notice{request->channelId, request->active};
        if (CVmAvModulePduBase::Encode(notice, package) != RESULT_OK) return;
        // Stored ready to send. Switching off empties it, and then a latecomer is told nothing.
        active_ = notice.active ? package.FlattenPackage() : "";
        conference_.sendToAll(session_, conference_.signature(), package.FlattenPackage());
    }

private:
    std::string active_;
};

/// Confirms to all what somebody does with a media file, and opens the channels for it. This server
/// has no files of its own: only what a participant sends is heard and seen.
class LiveOnDemand final : public Module {
public:
    explicit LiveOnDemand(Conference& conference) : conference_(conference) {}

    /// Nobody has the word during a film. So it plays for whoever leads the class, or on his order.
    UserId ownerOf(const Member& from, const std::string& bytes) const override {
        // An order counts as that of the file's owner, whose id is part of the item id, whoever
        // gave it.
        if (const auto order = read<LodCommand>(bytes)) return ParseLodId(order->itemId).owner;
        return players_.contains(from.user.userId) ? from.user.userId : EVERYONE;
    }

    void onBroadcast(const Member& from, SendFlags, const std::string& bytes) override {
        const auto order = read<LodCommand>(bytes);
        // An order from a leader makes the owner of the file a player. Nobody is taken out again,
        // so he remains one as long as this module lasts.
        if (order && conference_.rights().leads(from))
            players_.insert(ParseLodId(order->itemId).owner);
    }

    void onRequest(const Member&, const std::string& bytes) override {
        CDataPackage package = CDataPackage::View(bytes.data(), bytes.size());
        CVmLiveOnDemandBase pdu;
        if (CVmLiveOnDemandBase::DecodePdu(package, pdu) != RESULT_OK) return;
        pdu.Dispatch(
            [&](const CVmLiveOnDemandLiveFile_extension& request) {
                // Play opens both channels, Skip leaves them as they are, and the other operations
                // close them. This is done before the confirmation, so the channels are there when
                // the class hears of it.
                if (request.operation != LodOperation::Skip)
                    setChannels(request.operation == LodOperation::Play);
                tellAll(CVmLiveOnDemandLiveFileRspn{0, request.operation, request.timeStamp,
                                                    request.url});
            },
            [&](const CVmLiveOnDemandLiveFile& pause) {
                // A pause is only confirmed. The channels stay open for when the film goes on.
                tellAll(CVmLiveOnDemandLiveFileRspn{0, pause.operation, pause.value, pause.url});
            },
            [&](const CVmLiveOnDemandtypeLiveStatus& status) { tellAll(status); },
            [&](const CVmLiveOnDemandLocalFileData& media) {
                const SendFlags flags{media.kind};
                // What isn't voice goes to the video channel. The sender's data is passed on under
                // the server's signature.
                const auto& [session, name] = channels[isVoice(flags) ? 0 : 1];
                conference_.relay(CVmSvrSessAppData{conference_.signature(),
                                                    conference_.channelOf(session, name), flags,
                                                    media.data.DuplicatePackage()});
            });
    }

private:
    // Audio has to stay first, because the relay above picks by index. setChannels() goes through
    // both.
    static constexpr std::pair<ScopeId, const char*> channels[] = {
        {audioSession, "A_LIVE_ON_DEMAND"}, {videoSession, "V_LIVE_ON_DEMAND"}};

    // The channels belong to no member, so they are added and removed in the server's name.
    void setChannels(bool open) {
        for (const auto& [session, name] : channels)
            conference_.update(
                session, theServer,
                {{open ? UpdateAction::Add : UpdateAction::Remove,
                  {RESOURCE_CHANNEL, NO_OWNER, name, conference_.channelOf(session, name)}}});
    }

    void tellAll(const auto& message) {
        CDataPackage package;
        if (CVmLiveOnDemandBase::Encode(message, package) == RESULT_OK)
            conference_.sendToAll(lodSession, conference_.signature(), package.FlattenPackage());
    }

    Conference& conference_;
    std::set<UserId> players_; // whose local files the class was to hear or see
};

} // namespace

// Sessions without a case, such as audioSession and broadcastSession, give null, so the caller has
// to test for it.
std::unique_ptr<Module> makeModule(ScopeId session, Conference& conference) {
    switch (session) {
        case theRoom:
            return std::make_unique<Announcements>(session, conference);
        case videoSession:
            return std::make_unique<Videos>(session, conference);
        case docSession:
            return std::make_unique<Documents>(session, conference);
        case chatSession:
            return std::make_unique<Chat>(session, conference);
        case qaSession:
            return std::make_unique<Questions>(session, conference);
        case voteSession:
            return std::make_unique<Votes>(session, conference);
        case fileSession:
            return std::make_unique<Files>(session, conference);
        case desktopSession:
            return std::make_unique<Desktop>(session, conference);
        case lodSession:
            return std::make_unique<LiveOnDemand>(conference);
        default:
            return nullptr;
    }
}

} // namespace local::live
