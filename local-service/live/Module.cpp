#include "local-service/live/Module.h"

#include <zlib.h>

#include "kit/base/core/Xml.h"
#include "kit/conference/messages/AvModuleMessages.h"
#include "kit/conference/messages/LiveOnDemandMessages.h"
#include "kit/room/chat/ChatMessages.h"
#include "kit/room/desktop/AsMessages.h"
#include "kit/room/doc/DocMessages.h"
#include "kit/room/files/FtMessages.h"
#include "kit/room/lod/ModuleLod.h"
#include "kit/room/module/ModuleBytes.h"
#include "kit/room/qa/QaMessages.h"
#include "kit/room/vote/VoteMessages.h"
#include "local-service/live/Conference.h"

namespace local::live {
namespace {

/// None when the bytes are another message, or no whole one.
template <class Message>
std::optional<Message> read(const std::string& bytes) {
    Message message;
    if (moduleTypeOf(bytes) != Message::type || !fromBytes(bytes, message)) return std::nullopt;
    return message;
}

/// In whose name an XML message speaks.
std::optional<UserId> userIn(const std::string& message, const char* attribute) {
    const uint64_t user = xml::number<uint64_t>(xml::parse(message).get(), attribute);
    return user == 0 ? std::nullopt : std::optional(UserId{user});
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
        for (const Entry& entry : missedBy(member)) replay(member, entry);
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
    void replay(const Member& to, const Entry& entry) const {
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

class Chat final : public Recorder {
public:
    using Recorder::Recorder;

    void onRegister(const Member& member) override {
        constexpr size_t mostLines = 200, longestLine = 0x7ffe;
        const auto missed = missedBy(member);
        pdu_chat_cache cache;
        uint32_t number = 0;
        for (const Entry& entry : missed.last(std::min(missed.size(), mostLines)))
            if (entry.bytes.size() <= longestLine) cache.entries.push_back({++number, entry.bytes});
        if (number > 0) answer(member, toBytes(cache));
    }

    /// A latecomer knows the writer only by what the line says.
    void onBroadcast(const Member& from, SendFlags flags, const std::string& bytes) override {
        if (userIn(bytes, "senderId") == from.user.userId || conference_.rights().leads(from))
            Recorder::onBroadcast(from, flags, bytes);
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
        asked->question.serial = ++serial_;
        const std::string numbered = *toBytes(*asked);
        onBroadcast(from, SendFlags::Command, numbered);
        conference_.sendToAll(session_, from.id(session_), numbered);
    }

private:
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
        serial_ = std::max(serial_, highestHeld); // it may be from the server before this one
        std::string plain;
        for (const Entry& entry : missedBy(to))
            if (moduleTypeOf(entry.bytes) != pdu_qa_replying_text::type) plain += entry.bytes;
        if (plain.empty()) return;

        uLongf length = compressBound(plain.size());
        std::string packed(length, '\0');
        if (compress(reinterpret_cast<Bytef*>(packed.data()), &length,
                     reinterpret_cast<const Bytef*>(plain.data()), plain.size()) != Z_OK)
            return;
        packed.resize(length);
        answer(to, toBytes(pdu_qa_history{static_cast<uint32_t>(plain.size()), std::move(packed)}));
    }

    uint32_t serial_ = 0;
};

class Votes final : public Recorder {
public:
    using Recorder::Recorder;

private:
    Claim claimOf(const std::string& bytes) const override {
        const auto vote = read<pdu_vote_command>(bytes);
        if (!vote) return {EVERYONE};
        if (vote->command == VOTE_CMD_FEEDBACK || vote->command == CARD_CMD_SUBMIT)
            return {userIn(vote->xml, "userid")};
        if (vote->command >= CARD_CMD_PUBLISH) return {EVERYONE};
        return {vote->owner, vote->id};
    }
};

class Files final : public Recorder {
public:
    using Recorder::Recorder;

private:
    Claim claimOf(const std::string& bytes) const override {
        if (const auto offer = read<pdu_ft_offer>(bytes))
            return {offer->owner, std::to_string(offer->handle)};
        const auto withdrawal = read<pdu_ft_withdraw>(bytes);
        return {{}, withdrawal ? std::to_string(withdrawal->handle) : ""};
    }
};

/// A client forgets its documents with its connection, so everybody gets all that is still open.
class Documents final : public Recorder {
public:
    using Recorder::Recorder;

    /// Whoever has opened a document may wipe what is drawn there.
    UserId ownerOf(const Member& from, const std::string& bytes) const override {
        const Subject subject = subjectOf(bytes);
        const bool isHis = beginnerOf(std::to_string(subject.document)) == from.user.userId;
        return subject.anno && isHis ? from.user.userId : Recorder::ownerOf(from, bytes);
    }

    void onRegister(const Member& member) override {
        for (const Entry& entry : entries_) replay(member, entry);
    }

    void onBroadcast(const Member& from, SendFlags flags, const std::string& bytes) override {
        const Subject subject = subjectOf(bytes);
        // A drawing outdates nothing, and there may be thousands.
        if (!subject.anno || subject.anno == ANNO_POINTER_EX || subject.wipesPage)
            std::erase_if(entries_, [&](const Entry& old) { return outdates(subject, old.bytes); });
        if (subject.command != PD_CMD_CLOSED && !subject.wipesPage)
            Recorder::onBroadcast(from, flags, bytes);
    }

    void onRequest(const Member& from, const std::string& bytes) override {
        if (read<pdu_file_handle>(bytes))
            answer(from, toBytes(pdu_file_handle{conference_.newFileHandles(1)}));
        if (const auto save = read<DocCommand>(bytes); save && save->code == PD_CMD_SERVER_SAVE)
            tellAll(DocCommand{PD_CMD_SERVER_SAVE_RESP, save->docId, 0, from.channel(session_)});
    }

private:
    /// What a message is about.
    struct Subject {
        uint32_t document = 0;
        DocCommandCode command{};
        std::optional<AnnoKind> anno{};
        uint32_t page = 0; // of an annotation
        bool wipesPage = false;
    };

    Claim claimOf(const std::string& bytes) const override {
        if (moduleTypeOf(bytes) == PDU_TYPE_PD_DOC) {
            const KtDocument document = decodeDocument(bytes);
            Claim claim{document.owner, std::to_string(document.id)};
            if (document.owner == UserId{}) claim.author.reset(); // some clients leave it out
            return claim;
        }
        if (const auto command = read<DocCommand>(bytes))
            return {{}, std::to_string(turnsPage(*command) ? shownDocument() : command->docId)};
        const auto anno = decodeAnno(bytes);
        if (!anno) return {};
        const auto* cleaner = dynamic_cast<const KtAnnoCleaner*>(anno.get());
        const int64_t drawing = cleaner ? cleaner->removedId : anno->id;
        return {{},
                std::to_string(anno->docId) + (drawing == 0 ? "" : '/' + std::to_string(drawing))};
    }

    static bool turnsPage(const DocCommand& command) {
        return command.code == PD_CMD_ACTIVE || command.code == PD_CMD_ANISTEP;
    }

    /// Its page gives way to the one that is turned to.
    uint32_t shownDocument() const {
        for (const Entry& entry : entries_)
            if (const auto command = read<DocCommand>(entry.bytes); command && turnsPage(*command))
                return command->docId;
        return 0;
    }

    static Subject subjectOf(const std::string& bytes) {
        if (const auto command = read<DocCommand>(bytes)) return {command->docId, command->code};
        if (moduleTypeOf(bytes) == PDU_TYPE_PD_DOC) return {decodeDocument(bytes).id};
        const auto anno = decodeAnno(bytes);
        if (!anno) return {};
        const auto* cleaner = dynamic_cast<const KtAnnoCleaner*>(anno.get());
        return {anno->docId, {}, anno->kind, anno->pageId, cleaner && cleaner->removedId == 0};
    }

    static bool outdates(const Subject& news, const std::string& oldBytes) {
        if (news.command == PD_CMD_CLOSED) return subjectOf(oldBytes).document == news.document;
        if (news.command == PD_CMD_ACTIVE) {
            const auto old = read<DocCommand>(oldBytes);
            return old && turnsPage(*old);
        }
        if (news.anno == ANNO_POINTER_EX) return subjectOf(oldBytes).anno == ANNO_POINTER_EX;
        if (!news.wipesPage) return false;
        const Subject old = subjectOf(oldBytes);
        return old.anno && old.document == news.document && old.page == news.page;
    }
};

/// A latecomer learns who shares his desktop and how it is coded. The next key frame is the
/// sharer's business.
class Desktop final : public Recorder {
public:
    using Recorder::Recorder;

    UserId ownerOf(const Member& from, const std::string&) const override {
        return &from == sharer_ ? from.user.userId : EVERYONE;
    }

    void onRegister(const Member& member) override {
        if (!sharer_) return;
        for (const Entry& entry : entries_) replay(member, entry);
    }

    void onLeave(const Member& member) override {
        if (&member != sharer_) return;
        sharer_ = nullptr;
        tellAll(pdu_as_command{AS_CMD_END});
    }

    void onBroadcast(const Member& from, SendFlags flags, const std::string& bytes) override {
        const auto message = read<pdu_as_command>(bytes);
        if (!message) return;
        const AsCommand code = message->command;
        if (code == AS_CMD_END && &from == sharer_) sharer_ = nullptr;
        if ((code != AS_CMD_BEGIN && code != AS_CMD_BEGIN_FLAGGED) || &from == sharer_) return;
        sharer_ = &from;
        entries_ = {{from.user.userId, from.id(session_), flags, bytes}};
    }

    void onOtherData(const Member& from, SendFlags flags, const CDataPackage& data) override {
        if (&from != sharer_ || kindOf(flags) != infoKind) return;
        entries_.resize(1);
        entries_.push_back({from.user.userId, from.id(session_), flags, data.FlattenPackage()});
    }

private:
    static constexpr uint8_t infoKind = 8;

    const Member* sharer_ = nullptr;
};

/// Tells all, latecomers too, which video somebody has made the main one.
class Videos final : public Recorder {
public:
    using Recorder::Recorder;

    UserId ownerOf(const Member&, const std::string&) const override { return EVERYONE; }

    void onRegister(const Member& member) override {
        if (!active_.empty()) answer(member, active_);
    }

    void onBroadcast(const Member&, SendFlags, const std::string& bytes) override {
        CDataPackage package = CDataPackage::View(bytes.data(), bytes.size());
        CVmAvModulePduBase pdu;
        if (CVmAvModulePduBase::DecodePdu(package, pdu) != RESULT_OK) return;
        const auto* request = pdu.As<CVmAvModuleAvActiveNotify_rqst>();
        if (!request || request->value == 0) return; // each is sent twice

        const CVmAvModuleAvActiveNotify notice{request->channelId, request->active};
        if (CVmAvModulePduBase::Encode(notice, package) != RESULT_OK) return;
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
        if (const auto order = read<LodCommand>(bytes)) return ParseLodId(order->itemId).owner;
        return players_.contains(from.user.userId) ? from.user.userId : EVERYONE;
    }

    void onBroadcast(const Member& from, SendFlags, const std::string& bytes) override {
        const auto order = read<LodCommand>(bytes);
        if (order && conference_.rights().leads(from))
            players_.insert(ParseLodId(order->itemId).owner);
    }

    void onRequest(const Member&, const std::string& bytes) override {
        CDataPackage package = CDataPackage::View(bytes.data(), bytes.size());
        CVmLiveOnDemandBase pdu;
        if (CVmLiveOnDemandBase::DecodePdu(package, pdu) != RESULT_OK) return;
        pdu.Dispatch(
            [&](const CVmLiveOnDemandLiveFile_extension& request) {
                if (request.operation != LodOperation::Skip)
                    setChannels(request.operation == LodOperation::Play);
                tellAll(CVmLiveOnDemandLiveFileRspn{0, request.operation, request.timeStamp,
                                                    request.url});
            },
            [&](const CVmLiveOnDemandLiveFile& pause) {
                tellAll(CVmLiveOnDemandLiveFileRspn{0, pause.operation, pause.value, pause.url});
            },
            [&](const CVmLiveOnDemandtypeLiveStatus& status) { tellAll(status); },
            [&](const CVmLiveOnDemandLocalFileData& media) {
                const SendFlags flags{media.kind};
                const auto& [session, name] = channels[isVoice(flags) ? 0 : 1];
                conference_.relay(CVmSvrSessAppData{conference_.signature(),
                                                    conference_.channelOf(session, name), flags,
                                                    media.data.DuplicatePackage()});
            });
    }

private:
    static constexpr std::pair<ScopeId, const char*> channels[] = {
        {audioSession, "A_LIVE_ON_DEMAND"}, {videoSession, "V_LIVE_ON_DEMAND"}};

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

std::unique_ptr<Module> makeModule(ScopeId session, Conference& conference) {
    switch (session) {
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
