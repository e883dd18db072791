#include "local-service/live/Module.h"

#include <zlib.h>

#include "kit/conference/messages/AvModuleMessages.h"
#include "kit/conference/messages/LiveOnDemandMessages.h"
#include "kit/conference/messages/ModuleMessage.h"
#include "local-service/live/Conference.h"

namespace local::live {
namespace {

/// A field of a module's message, by its place behind the header. 0 where the message is shorter.
template <class Number>
Number fieldAt(const std::string& bytes, size_t offset) {
    Number value{};
    offset += messageLength(pdu_base{});
    if (offset + sizeof value <= bytes.size()) std::memcpy(&value, &bytes[offset], sizeof value);
    return value;
}

uint16_t typeOf(const std::string& bytes) {
    pdu_base header;
    CDataPackage package = CDataPackage::View(bytes.data(), bytes.size());
    return decodeMessage(header, package) == RESULT_OK ? header.type : 0;
}

template <class... Fields>
std::string moduleMessage(uint16_t type, Fields... fields) {
    struct Message {
        pdu_base header;
        std::tuple<Fields...> values;
        static void fields(Message& m, WireIo& io) {
            std::apply([&](auto&... each) { io(m.header, each...); }, m.values);
        }
    };
    CDataPackage package;
    encodeMessage(Message{{.type = type}, {fields...}}, package);
    return package.FlattenPackage();
}

/// Keeps what went to all. A latecomer gets all of it, somebody who is back what he has missed.
class Recorder : public Module {
public:
    Recorder(ScopeId session, Conference& conference)
        : session_(session), conference_(conference) {}

    void onRegister(const Member& member) override {
        for (const Entry& entry : missedBy(member)) replay(member, entry);
    }
    void onLeave(const Member& member) override { seen_[member.user.userId] = entries_.size(); }
    void onBroadcast(const Member& from, SendFlags flags, const std::string& bytes) override {
        entries_.push_back({from.id(session_), flags, bytes});
    }

protected:
    struct Entry {
        NodeId sender;
        SendFlags flags;
        std::string bytes;
    };

    std::span<const Entry> missedBy(const Member& member) {
        return std::span(entries_).subspan(member.returned ? seen_[member.user.userId] : 0);
    }
    void replay(const Member& to, const Entry& entry) const {
        to.send(CVmSvrSessAppData{entry.sender, conference_.channelOf(session_), entry.flags,
                                  CDataPackage::Copy(entry.bytes)});
    }
    void answer(const Member& to, const std::string& bytes) const {
        to.send(CVmSvrSessAppData{theServer, to.channel(session_), SendFlags::Command,
                                  CDataPackage::Copy(bytes)});
    }

    const ScopeId session_;
    Conference& conference_;
    std::vector<Entry> entries_;

private:
    std::map<UserId, size_t> seen_;
};

class Chat final : public Recorder {
public:
    using Recorder::Recorder;

    void onRegister(const Member& member) override {
        constexpr size_t mostLines = 200, longestLine = 0x7ffe;
        const auto missed = missedBy(member);
        std::string lines;
        uint16_t count = 0;
        for (const Entry& entry : missed.last(std::min(missed.size(), mostLines))) {
            if (entry.bytes.size() > longestLine) continue;
            lines +=
                moduleMessage(0, uint32_t{++count}, entry.bytes).substr(messageLength(pdu_base{}));
        }
        if (count > 0) answer(member, moduleMessage(cache, count) + lines);
    }

private:
    static constexpr uint16_t cache = 0x0103;
};

class Questions final : public Recorder {
public:
    using Recorder::Recorder;

    void onRegister(const Member&) override {} // he asks for the history himself

    void onRequest(const Member& from, const std::string& bytes) override {
        if (typeOf(bytes) == historyRequest) return sendHistory(from, fieldAt<uint32_t>(bytes, 0));
        if (typeOf(bytes) != question) return;
        const std::string start = moduleMessage(question, ++serial_);
        if (bytes.size() < start.size()) return;
        const std::string numbered = start + bytes.substr(start.size());
        onBroadcast(from, SendFlags::Command, numbered);
        conference_.sendToAll(session_, from.id(session_), numbered);
    }

private:
    static constexpr uint16_t question = 0x0501, replying = 0x0507, history = 0x0508,
                              historyRequest = 0x0509;

    void sendHistory(const Member& to, uint32_t highestHeld) {
        serial_ = std::max(serial_, highestHeld); // it may be from the server before this one
        std::string plain;
        for (const Entry& entry : missedBy(to))
            if (typeOf(entry.bytes) != replying) plain += entry.bytes;
        if (plain.empty()) return;

        uLongf length = compressBound(plain.size());
        std::string packed(length, '\0');
        if (compress(reinterpret_cast<Bytef*>(packed.data()), &length,
                     reinterpret_cast<const Bytef*>(plain.data()), plain.size()) != Z_OK)
            return;
        answer(to, moduleMessage(history, uint32_t(plain.size()), uint32_t(length)) +
                       packed.substr(0, length));
    }

    uint32_t serial_ = 0;
};

/// A client forgets its documents with its connection, so everybody gets all that is still open.
class Documents final : public Recorder {
public:
    using Recorder::Recorder;

    void onRegister(const Member& member) override {
        for (const Entry& entry : entries_) replay(member, entry);
    }

    void onBroadcast(const Member& from, SendFlags flags, const std::string& bytes) override {
        const uint8_t code = commandIn(bytes);
        const auto isOutdated = [&](const std::string& old) {
            if (code == closed) return documentIn(old) == documentIn(bytes);
            if (code == active) return commandIn(old) == active || commandIn(old) == step;
            return typeOf(bytes) == pointer && typeOf(old) == pointer;
        };
        std::erase_if(entries_, [&](const Entry& old) { return isOutdated(old.bytes); });
        if (code != closed) Recorder::onBroadcast(from, flags, bytes);
    }

    void onRequest(const Member& from, const std::string& bytes) override {
        if (typeOf(bytes) == pdu_file_handle::type)
            answer(from, moduleMessage(pdu_file_handle::type, conference_.newFileHandles(1)));
        if (commandIn(bytes) == save)
            conference_.sendToAll(
                session_, theServer,
                moduleMessage(command, saved, documentIn(bytes), uint32_t{0}, from.id(session_)));
    }

private:
    static constexpr uint16_t document = 0x0201, command = 0x0203, cleaner = 0x0801,
                              pointer = 0x0809;
    static constexpr uint8_t closed = 1, active = 2, step = 3, save = 4, saved = 5;

    static uint8_t commandIn(const std::string& bytes) {
        return typeOf(bytes) == command ? fieldAt<uint8_t>(bytes, 0) : 0;
    }
    static uint32_t documentIn(const std::string& bytes) {
        switch (typeOf(bytes)) {
            case document:
                return fieldAt<uint32_t>(bytes, 0);
            case command:
                return fieldAt<uint32_t>(bytes, 1);
            case cleaner:
                return fieldAt<uint32_t>(bytes, 16);
            default:
                return fieldAt<uint32_t>(bytes, 8); // annotations
        }
    }
};

/// A latecomer learns who shares his desktop and how it is coded, and the sharer sends a key frame.
class Desktop final : public Recorder {
public:
    using Recorder::Recorder;

    void onRegister(const Member& member) override {
        if (!sharer_) return;
        for (const Entry& entry : entries_) replay(member, entry);
        // A channel that has subscribers again is a client's cue for a key frame.
        for (const bool subscribed : {false, true})
            sharer_->send(
                CVmSvrSessionVideoSubChangNotify{conference_.channelOf(session_, "APPSHARE"),
                                                 sharer_->channel(session_), subscribed});
    }

    void onLeave(const Member& member) override {
        if (&member != sharer_) return;
        sharer_ = nullptr;
        conference_.sendToAll(session_, theServer, moduleMessage(command, end, std::string()));
    }

    void onBroadcast(const Member& from, SendFlags flags, const std::string& bytes) override {
        if (typeOf(bytes) != command) return;
        const auto code = fieldAt<uint8_t>(bytes, 0);
        if (code == end && &from == sharer_) sharer_ = nullptr;
        if ((code != begin && code != flaggedBegin) || &from == sharer_) return;
        sharer_ = &from;
        entries_ = {{from.id(session_), flags, bytes}};
    }

    void onOtherData(const Member& from, SendFlags flags, const CDataPackage& data) override {
        if (&from != sharer_ || kindOf(flags) != infoKind) return;
        entries_.resize(1);
        entries_.push_back({from.id(session_), flags, data.FlattenPackage()});
    }

private:
    static constexpr uint16_t command = 0x0903;
    static constexpr uint8_t begin = 1, end = 2, flaggedBegin = 4, infoKind = 8;

    const Member* sharer_ = nullptr;
};

/// Tells all, latecomers too, which video somebody has made the main one.
class Videos final : public Recorder {
public:
    using Recorder::Recorder;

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
        conference_.sendToAll(session_, theServer, package.FlattenPackage());
    }

private:
    std::string active_;
};

/// Confirms to all what somebody does with a media file, and opens the channels for it. This server
/// has no files of its own: only what a participant sends is heard and seen.
class LiveOnDemand final : public Module {
public:
    explicit LiveOnDemand(Conference& conference) : conference_(conference) {}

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
                conference_.relay(CVmSvrSessAppData{theServer, conference_.channelOf(session, name),
                                                    flags, media.data.DuplicatePackage()});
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
            conference_.sendToAll(lodSession, theServer, package.FlattenPackage());
    }

    Conference& conference_;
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
        case fileSession:
            return std::make_unique<Recorder>(session, conference);
        case desktopSession:
            return std::make_unique<Desktop>(session, conference);
        case lodSession:
            return std::make_unique<LiveOnDemand>(conference);
        default:
            return nullptr;
    }
}

} // namespace local::live
