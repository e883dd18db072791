/*
 * Sends and receives chat lines, whose kind shows in the way they travel: a private one as session
 * data, a public one on the default channel, a panelist one on a channel of its own. Live lines
 * pass through OnLine, which settles who wrote them. Lines that the server kept arrive together in
 * one PDU. Both ways end in Report, which prepares the texts and calls the sink.
 */
#include "kit/room/chat/ModuleChat.h"

#include "kit/base/core/Xml.h"
#include "kit/room/chat/ChatMessages.h"
#include "kit/room/chat/RichText.h"
#include "kit/room/config/ConferenceSettings.h"
#include "kit/room/module/Texts.h"
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/users/UserMgr.h"

namespace {

const std::string panelistChannelName = "PANELIST";
constexpr uint16_t RESOURCE_CHAT_MODE = 26;
constexpr size_t longestLine = 64 * 1024; // bytes; nobody types ten thousand characters

// The size is tested first, so an oversized text costs no parsing. Sender and receiver share this
// test.
std::shared_ptr<xml::Element> parseLine(std::string_view text) {
    if (text.size() > longestLine) return nullptr;
    const auto ems = xml::parse(text);
    return ems && ems->ValueStr() == "ems" ? ems : nullptr;
}

} // namespace

bool ModuleChat::SendChat(const std::string& text, const std::string& richText, UserId user,
                          Kind kind) {
    if (!IsReady()) return false;
    const std::string message = chatXml(routine_.Me(), kind == Kind::Public, text, richText);
    // The limit holds for the whole XML: a text and a rich text of 40 KB each are refused
    // together, though either would fit alone.
    if (!parseLine(message)) return false; // as everybody would drop it
    if (kind == Kind::Private) return SendToUser(user, CHAT_SEND_FLAGS, message) == RESULT_OK;
    const uint32_t channel = kind == Kind::Public ? GetDefaultChannel() : GetPanelistChannel();
    return SendData(channel, CHAT_SEND_FLAGS, message) == RESULT_OK;
}

void ModuleChat::SetFeature(const ConferenceSettings& settings) {
    routine_.Sink<IChatEvent>()->OnChatSetFeature(settings.chatIcon);
}

void ModuleChat::OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                                   IFileBlock* fileBlock) {
    ModuleBase::OnRegisterConfirm(result, resources, fileBlock);
    logInfo("ModuleChat::OnRegisterConfirm, isReady = ", IsReady(),
            ", server failover = ", IsFailover(), " this=", this);
    if (IsReady()) {
        // If the new channel is not listed yet, FollowResources does not join it here, but
        // OnUpdateResource runs it again.
        if (GetPanelistChannel() == 0) AddChannel(panelistChannelName);
        FollowResources();
    }
    routine_.Sink<IChatEvent>()->OnChatJoinConfirm(IsReady());
}

void ModuleChat::OnUpdateResource(const std::vector<MeetingResourceUpdate>& updates) {
    ModuleBase::OnUpdateResource(updates);
    FollowResources();
}

void ModuleChat::OnSessionData(SendFlags flags, UserId sender, std::string_view bytes) {
    if (hasAny(flags, SendFlags::Xml)) return OnLine(Kind::Private, sender, bytes);

    if (!routine_.GetUserTable().HasSay(sender)) return;
    // An entry that does not parse or names no writer is left out, and the rest are still
    // reported.
    decodeModulePdu<ChatPdu>(bytes).Dispatch([this](const pdu_chat_cache& cache) {
        for (const CHAT_CACHE_INFO& entry : cache.entries) {
            const auto ems = parseLine(entry.xml);
            if (!ems) continue;
            UserInfo writer = WriterNamedIn(*ems);
            if (writer.id != UserId{}) Report(Kind::Kept, std::move(writer), *ems);
        }
    });
}

void ModuleChat::OnUserData(SendFlags flags, UserId sender, uint32_t channel,
                            std::string_view bytes) {
    if (!hasAny(flags, SendFlags::Xml)) return;
    // The channel decides the kind; the group attribute in the text is not looked at.
    OnLine(channel == GetPanelistChannel() ? Kind::Panelist : Kind::Public, sender, bytes);
}

uint32_t ModuleChat::GetPanelistChannel() const {
    return GetResources().FindChannel(panelistChannelName);
}

void ModuleChat::FollowResources() {
    const uint32_t panelists = GetPanelistChannel();
    if (panelists != 0 && routine_.Me().HasRole(ROLE_STAFF)) JoinChannel(panelists);
    if (const auto mode = GetResources().GetValue(RESOURCE_CHAT_MODE))
        routine_.OnRoomData("chat.mode", *mode & 1);
}

UserInfo ModuleChat::WriterNamedIn(const TiXmlElement& ems) const {
    UserInfo writer;
    writer.id = UserId{xml::number<uint64_t>(&ems, "senderId")};
    // The user table goes before the text. The name and role in the message serve for a writer who
    // is no longer listed.
    if (const UserInfo* listed = routine_.GetUser(writer.id)) return *listed;
    writer.name = xml::attribute(&ems, "sender");
    writer.role = xml::number<uint32_t>(&ems, "senderRole");
    return writer;
}

void ModuleChat::OnLine(Kind kind, UserId sender, std::string_view text) {
    const auto ems = parseLine(text);
    if (!ems) return;
    // A sender found in the table is taken as the writer, whatever the text says.
    if (const UserInfo* writer = routine_.GetUser(sender)) return Report(kind, *writer, *ems);
    // A message from a browser names its writer only in its text.
    const UserInfo named = WriterNamedIn(*ems);
    // The named writer must be listed, so his name and role come from the table, and the sender
    // must be allowed to write for him.
    if (routine_.GetUser(named.id) && routine_.GetUserTable().MayWriteFor(named.id, sender))
        Report(kind, named, *ems);
}

// The writer is a copy: the sink may leave the room, which empties the table.
void ModuleChat::Report(Kind kind, UserInfo writer, const TiXmlElement& ems) {
    const xml::Element* rich = xml::child(&ems, "richtext");
    // Without a richtext child the sink gets an empty string, not the default span that
    // normalizing an empty text would give.
    const std::string richText = rich ? NormalizeRichText(xml::text(rich)) : "";
    const std::string display = "<span>" + ReplaceAll(xml::text(&ems), "\n", "<br>") + "</span>";
    const auto sink = routine_.Sink<IChatEvent>();
    switch (kind) {
        case Kind::Private:
            return sink->OnChatPrivate(writer, display, richText);
        case Kind::Public:
            return sink->OnChatPublic(writer, display, richText);
        case Kind::Panelist:
            return sink->OnChatPanelist(writer, display, richText);
        case Kind::Kept:
            return sink->OnChatKept(writer, display, richText);
    }
}
