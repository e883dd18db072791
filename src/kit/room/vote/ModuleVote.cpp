/*
 * Keeps the votes of the class in groups_, changes them by my operations and by the messages of
 * others, and passes both on to the sink. An operation of mine goes through Begin, changes the
 * group, sends a command and then reports it. What others send enters at OnData, which sorts it
 * into vote commands, card messages and submissions after asking the user table whether the sender
 * has a say. Templates are a third source: they are downloaded once the session is ready and their
 * URLs are known, and are then added like groups of my own. The answer card lives in card_ and
 * shares only the sending.
 */
#include "kit/room/vote/ModuleVote.h"

#include <algorithm>

#include "kit/room/config/Config.h"
#include "kit/room/module/Texts.h"
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/users/UserMgr.h"

namespace {

/// The text of the resource holds the ids of the templates that somebody has imported into this
/// class, each behind one byte of length.
constexpr uint16_t RESOURCE_VOTE_TEMPLATES = 29;
// The length has one byte, so longer ids are cut to this before they are compared or listed.
constexpr size_t longestTemplateId = 255;

// Steps from length byte to length byte. In 3 "abc" 2 "de", a search for "de" compares "abc",
// drops 4 bytes and then finds it. The min keeps a list that ends too early from being cut beyond
// its end. An empty id is never found.
bool listsTemplate(std::string_view ids, std::string_view id) {
    while (!ids.empty()) {
        const size_t length = static_cast<uint8_t>(ids[0]);
        if (length > 0 && ids.substr(1, length) == id) return true;
        ids.remove_prefix(std::min(1 + length, ids.size()));
    }
    return false;
}

// Ids that are there stay, since StoreGroup finds the group to replace by its id.
void fillIds(CVoteGroup& group) {
    const auto fill = [](std::string& id) {
        if (id.empty()) id = NewUuid();
    };
    fill(group.id);
    for (CVoteQuestion& question : group.questions) {
        fill(question.id);
        for (CVoteAnwser& option : question.options) fill(option.id);
    }
}

// From here on HandleSubmission counts no more answers for the group.
bool isClosed(const CVoteGroup& group) { return group.finished || group.resultPublished; }

UserId userOf(const xml::Element* element, UserId otherwise) {
    return UserId{xml::number(element, "userid", toNumber(otherwise))};
}

} // namespace

// The download has this object as its sink, so it must stop before the object goes.
ModuleVote::~ModuleVote() { StopDownload(); }

bool ModuleVote::AddGroup(CVoteGroup group) {
    if (!Begin("AddGroup", group.id)) return false;
    if (group.owner == UserId{}) group.owner = routine_.Me().id;
    // Stored before it is sent, because StoreGroup fills in the ids that the others must receive.
    // If the sending fails, the group stays here unreported.
    const CVoteGroup& stored = StoreGroup(std::move(group));
    if (!SendGroup(stored)) return false;
    Report(&IVoteEvent::OnVoteAdd, stored, routine_.Me().id);
    return true;
}

bool ModuleVote::DelGroup(const std::string& id) {
    // The command goes first, so a group whose deletion couldn't be sent stays here.
    if (!Begin("DelGroup", id) || !Send(VOTE_CMD_DEL, id)) return false;
    RemoveGroup(id, routine_.Me().id);
    return true;
}

bool ModuleVote::PublishGroup(const std::string& id, bool forceAnswer) {
    if (!Begin("PublishGroup", id)) return false;
    CVoteGroup* group = FindGroup(id);
    if (!group) return true;
    // The publishing command carries no XML, so a changed forceAnswer must reach the others in the
    // group itself first. With the same value one command goes out, with a changed one two.
    const bool changes = group->forceAnswer != forceAnswer;
    group->forceAnswer = forceAnswer;
    if (changes && !SendGroup(*group)) return false;
    group->published = true;
    return SendAndReport(VOTE_CMD_PUSHWEB, *group, &IVoteEvent::OnVotePublish);
}

bool ModuleVote::PublishResultGroup(const std::string& id) {
    if (!Begin("PublishResultGroup", id)) return false;
    CVoteGroup* group = FindGroup(id);
    if (!group) return true;
    group->resultPublished = true;
    // The totals are taken afresh from the recorded voters before the result is encoded. If 3
    // users answered and 2 of them chose an option, the question gets 3 and the option 2.
    for (CVoteQuestion& question : group->questions) {
        question.total = question.users.size();
        for (CVoteAnwser& option : question.options) option.total = option.users.size();
    }
    return SendAndReport(VOTE_CMD_PUSHRESULT, *group, &IVoteEvent::OnVotePublishResult,
                         EncodeResultXml(GetAuthor(), *group));
}

bool ModuleVote::DeadlineGroup(const std::string& id) {
    if (!Begin("DeadlineGroup", id)) return false;
    CVoteGroup* group = FindGroup(id);
    if (!group) return true;
    group->finished = true;
    return SendAndReport(VOTE_CMD_FINISH, *group, &IVoteEvent::OnVoteDeadline);
}

bool ModuleVote::VoteSubmit(const std::string& id, const std::vector<CVoteResultItem>& answers) {
    if (!Begin("VoteSubmit", id)) return false;
    const CVoteGroup* group = FindGroup(id);
    if (!group) return true;
    // The answers go into a copy only. The stored group gets them in HandleSubmission, when the
    // message comes back to me.
    CVoteGroup answered = *group;
    MergeMyAnswers(answered, answers, routine_.Me().id);
    return Send(VOTE_CMD_FEEDBACK, id, EncodeSubmitXml(GetAuthor(), answered), true);
}

bool ModuleVote::AddThirdURL(const std::string& url) {
    if (!Begin("AddThirdURL", {}) || !SendToAll(pdu_vote_posturl{url})) return false;
    routine_.Sink<IVoteEvent>()->OnVotePostUrl(url, routine_.Me().id);
    return true;
}

bool ModuleVote::VoteImport(const std::string& text) {
    if (!Begin("VoteImport", {})) return false;
    bool allSent = true;
    for (CVoteGroup& group : DecodeVoteXml(text, false)) {
        group.owner = routine_.Me().id;
        // A group that can't be sent doesn't keep the next ones from being tried; it only makes
        // the answer false.
        allSent &= AddGroup(std::move(group));
    }
    return allSent;
}

bool ModuleVote::VoteExport(std::string& text) const {
    text = EncodeVoteXml(GetAuthor(), groups_);
    return true;
}

bool ModuleVote::CardPublish(CardType type, const std::vector<CardItem>& items, int timeout) {
    logInfo("ModuleVote::CardPublish, type=", type, ", items=", items.size(), ", timeout=", timeout,
            " this=", this);
    // A statement of its own, since Publish makes the id that GetCommandId gives below, and the
    // order of arguments within one call isn't fixed.
    std::string text = card_.Publish(type, items, timeout);
    return Send(CARD_CMD_PUBLISH, card_.GetCommandId(), std::move(text));
}

bool ModuleVote::CardPublishResult(const std::vector<int>& correctItems) {
    return HasCard("CardPublishResult") &&
           Send(CARD_CMD_PUBLISHRESULT, card_.GetCommandId(), card_.PublishResult(correctItems));
}

bool ModuleVote::CardSubmit(const std::vector<int>& chosenItems) {
    return HasCard("CardSubmit") &&
           Send(CARD_CMD_SUBMIT, card_.GetCommandId(), card_.Submit(routine_.Me().id, chosenItems));
}

bool ModuleVote::CardEnd() { return Send(CARD_CMD_FINISH, card_.GetCommandId()); }

void ModuleVote::SetFeature(const ConferenceSettings& settings) {
    templateUrls_ = settings.vote.templates;
    DownloadTemplate();
}

void ModuleVote::OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                                   IFileBlock* fileBlock) {
    ModuleBase::OnRegisterConfirm(result, resources, fileBlock);
    logInfo("ModuleVote::OnRegisterConfirm, isReady = ", IsReady(),
            ", server failover = ", IsFailover(), " this=", this);
    DownloadTemplate();
    routine_.Sink<IVoteEvent>()->OnVoteJoinConfirm(IsReady());
}

void ModuleVote::OnNewClass() {
    groups_.clear();
    card_ = {};
    // Also clears templates_, without which DownloadTemplate would take the templates as fetched
    // and skip them for the new class.
    StopDownload();
}

VoteAuthor ModuleVote::GetAuthor() const {
    const LaunchData& launch = routine_.GetConfig().launch;
    return {launch.meeting.siteId, launch.meeting.confId, routine_.Me().id, launch.me.name};
}

bool ModuleVote::Begin(const char* operation, const std::string& id) const {
    logInfo("ModuleVote::", operation, ", session ready=", IsReady(), ", id=", id, " this=", this);
    return IsReady();
}

// The pointer holds only until groups_ gains or loses a group.
CVoteGroup* ModuleVote::FindGroup(const std::string& id) {
    const auto group = std::ranges::find(groups_, id, &CVoteGroup::id);
    return group == groups_.end() ? nullptr : &*group;
}

CVoteGroup& ModuleVote::StoreGroup(CVoteGroup group) {
    fillIds(group);
    CVoteGroup* old = FindGroup(group.id);
    if (!old) return groups_.emplace_back(std::move(group));
    // How far the vote has come is decided by the commands, not by the new content. A published
    // vote that is sent again with another subject stays published.
    group.published = old->published;
    group.resultPublished = old->resultPublished;
    group.finished = old->finished;
    return *old = std::move(group);
}

void ModuleVote::RemoveGroup(const std::string& id, UserId by) {
    const auto group = std::ranges::find(groups_, id, &CVoteGroup::id);
    if (group == groups_.end()) return;
    // Taken out before the erasure, since the sink still gets the whole group, and by then finds
    // it gone from groups_.
    CVoteGroup removed = std::move(*group);
    groups_.erase(group);
    Report(&IVoteEvent::OnVoteRemove, std::move(removed), by);
}

bool ModuleVote::Send(VoteCommand command, const std::string& id, std::string text, bool backToMe) {
    return SendToAll(pdu_vote_command{command, id, routine_.Me().id, std::move(text)}, backToMe);
}

bool ModuleVote::SendGroup(const CVoteGroup& group) {
    return Send(VOTE_CMD_NEW, group.id, EncodeVoteXml(GetAuthor(), {&group, 1}));
}

bool ModuleVote::SendAndReport(VoteCommand command, const CVoteGroup& group, Event event,
                               std::string text) {
    // The sink hears only of what was sent. The callers have set their flags before this, and
    // these stay set if the sending fails.
    if (!Send(command, group.id, std::move(text))) return false;
    Report(event, group, routine_.Me().id);
    return true;
}

// The sink gets a copy, since it may add and delete groups while it looks at this one.
void ModuleVote::Report(Event event, CVoteGroup group, UserId by) {
    std::invoke(event, routine_.Sink<IVoteEvent>().operator->(), group, by);
}

bool ModuleVote::HasCard(const char* operation) const {
    if (!card_.Exists())
        logWarn("ModuleVote::", operation,
                ": m_currentCardCmdId or m_currentCardId is empty! this=", this);
    return card_.Exists();
}

void ModuleVote::DownloadTemplate() {
    logInfo("ModuleVote::DownloadTemplate, _First = ", !templates_, ", ready = ", IsReady(),
            ", urls = ", templateUrls_.size(), " this=", this);
    // SetFeature brings the URLs and OnRegisterConfirm the session, and both call this, so the
    // later of the two starts the download. templates_ keeps it from starting twice.
    if (templates_ || !IsReady() || templateUrls_.empty()) return;
    templates_ = CreateHttpGetFile();
    // One getter serves all URLs. One that can't start is logged and the others still run.
    for (const std::string& url : templateUrls_)
        if (const int result = templates_->Download(url, this, {}, false, false);
            result != RESULT_OK)
            logWarn("ModuleVote::DownloadTemplate, can't start, rv=", result, " this=", this);
}

void ModuleVote::StopDownload() {
    // The member is emptied before Stop, so nothing that is called from within Stop finds the old
    // getter.
    if (const auto templates = std::exchange(templates_, nullptr)) templates->Stop();
}

void ModuleVote::OnDownloadResult(int result, IHttpGetFile* getter) {
    logInfo("ModuleVote::OnDownloadResult, result=", result, " this=", this);
    // The session may have ended while the file was under way, and AddGroup would then refuse each
    // group.
    if (result == RESULT_OK && IsReady() && getter->GetMemoryData())
        ImportFromUrl(getter->GetMemoryData()->FlattenPackage());
}

void ModuleVote::ImportFromUrl(const std::string& text) {
    const std::string before = GetResources().GetText(RESOURCE_VOTE_TEMPLATES);
    std::string imported = before;
    for (CVoteGroup& group : DecodeVoteXml(text, true)) {
        // The template's own id serves only for the list. The group loses it here and gets a new
        // one in StoreGroup, so it can't replace a group that is there. An id of 300 characters is
        // listed by its first 255.
        const std::string id = std::exchange(group.id, {}).substr(0, longestTemplateId);
        // Looks in the growing list and not in the one from before, so a template that the file
        // holds twice is added once.
        if (listsTemplate(imported, id)) {
            logInfo("ModuleVote::ImportFromUrl, vote has exist, id = ", id, " this=", this);
            continue;
        }
        for (CVoteQuestion& question : group.questions) question.id.clear();
        // Only a group that was sent is listed; the others can be tried again at the next
        // download. A length of 200 may be negative as a char, and listsTemplate reads it back as
        // unsigned.
        if (AddGroup(std::move(group))) imported += static_cast<char>(id.size()) + id;
    }
    if (imported != before)
        GetResources().SetText(RESOURCE_VOTE_TEMPLATES, imported, UserId{UINT64_MAX});
}

void ModuleVote::OnData(SendFlags, UserId sender, std::string_view bytes) {
    decodeModulePdu<VotePdu>(bytes).Dispatch(
        [&](const pdu_vote_posturl& message) {
            logInfo("ModuleVote::OnData: PDU_TYPE_VOTE_POSTURL, sender=", sender, " this=", this);
            if (routine_.GetUserTable().HasSay(sender))
                routine_.Sink<IVoteEvent>()->OnVotePostUrl(message.url, {});
        },
        [&](const pdu_vote_command& message) {
            logInfo("ModuleVote::OnData: command=", message.command, ", id=", message.id,
                    " this=", this);
            // Submissions go off before the check below, because HandleSubmission must first read
            // from the XML whose answers they are.
            if (message.command == VOTE_CMD_FEEDBACK || message.command == CARD_CMD_SUBMIT)
                return HandleSubmission(message, sender);
            const UserMgr& users = routine_.GetUserTable();
            // The owner is only what the message claims, so the sender needs a say over that user
            // too.
            if (!users.HasSay(sender, message.owner)) return;
            // Relies on the order of the command values: those of votes that get this far must lie
            // below CARD_CMD_PUBLISH.
            if (message.command < CARD_CMD_PUBLISH) {
                if (IsReady()) HandleVoteCommand(message, sender);
            } else if (users.HasSay(sender)) {
                // For a card a say over the named owner isn't enough; the sender needs one of his
                // own. The parsed document lives until the call returns, so its elements mustn't
                // be kept.
                HandleCard(message, xml::parse(message.xml).get());
            }
        });
}

void ModuleVote::HandleVoteCommand(const pdu_vote_command& message, UserId sender) {
    // A group that isn't here yet has no owner to protect, so it may be added.
    const auto mayChange = [&](const CVoteGroup* group) {
        return !group || routine_.GetUserTable().HasSay(sender, group->owner);
    };
    if (message.command == VOTE_CMD_NEW) {
        for (CVoteGroup& group : DecodeVoteXml(message.xml, true)) {
            if (!mayChange(FindGroup(group.id))) continue;
            // The owner comes from the message, whose owner OnData has checked, and not from the
            // XML.
            group.owner = message.owner;
            StoreGroup(std::move(group));
        }
    }
    // Looked up after the storing, which may have moved the groups. Though the XML may bring
    // several groups, only the one that the message names is reported.
    CVoteGroup* group = FindGroup(message.id);
    if (!group || !mayChange(group)) return;

    switch (message.command) {
        case VOTE_CMD_NEW:
            return Report(&IVoteEvent::OnVoteAdd, *group, message.owner);
        case VOTE_CMD_DEL:
            return RemoveGroup(message.id, message.owner);
        case VOTE_CMD_PUSHWEB:
            group->published = true;
            return Report(&IVoteEvent::OnVotePublish, *group, message.owner);
        case VOTE_CMD_FINISH:
            group->finished = true;
            return Report(&IVoteEvent::OnVoteDeadline, *group, message.owner);
        case VOTE_CMD_PUSHRESULT:
            group->resultPublished = true;
            // The totals come from the XML of the result, in place of a count of the voters
            // recorded here.
            MergeTotals(*group, xml::child(xml::parse(message.xml).get(), "command"));
            return Report(&IVoteEvent::OnVotePublishResult, *group, message.owner);
        default:
            return;
    }
}

void ModuleVote::HandleCard(const pdu_vote_command& message, const xml::Element* module,
                            UserId user) {
    // Comes before the comparison of ids, since a new card has other ids than the present one and
    // would be refused.
    if (message.command == CARD_CMD_PUBLISH) return card_.OnCardPublishXml(module, routine_);
    if (!card_.IsMeantBy(message.id, module)) return;
    if (message.command == CARD_CMD_PUBLISHRESULT)
        return CAnswerCard::OnCardResultXml(module, routine_);
    if (message.command == CARD_CMD_FINISH) return card_.OnCardEndCmd(routine_);
    // A card's answer may also arrive as VOTE_CMD_FEEDBACK. HandleSubmission then knows it by the
    // type "submit_card" in its XML.
    if (message.command == CARD_CMD_SUBMIT || message.command == VOTE_CMD_FEEDBACK)
        card_.OnCardSubmitXml(module, user, routine_);
}

void ModuleVote::HandleSubmission(const pdu_vote_command& message, UserId sender) {
    const UserMgr& users = routine_.GetUserTable();
    const auto modules = xml::parseAll(message.xml);
    if (modules.empty()) return;
    // A voter may have left. His answers then come signed by somebody else.
    const UserId author = message.owner == UserId{} ? sender : message.owner;
    // The userid in the XML goes before the signature. If user 5 signs a module with the userid 8,
    // the answers are those of 8, and the sender needs a say over 8.
    const UserId user = userOf(modules[0].get(), author);
    if (!users.HasSay(sender, user)) return;
    const xml::Element* first = xml::child(modules[0].get(), "command");
    if (message.command == CARD_CMD_SUBMIT || xml::attribute(first, "type") == "submit_card")
        return HandleCard(message, modules[0].get(), user);

    const CVoteGroup* group =
        FindGroup(message.id.empty() ? xml::attribute(first, "id") : message.id);
    // This group is the one to be reported, so if it is closed or unknown, the whole message is
    // dropped, with its commands for other groups.
    if (!IsReady() || !group || isClosed(*group)) return;
    for (const auto& module : modules) {
        if (xml::attribute(module.get(), "name") != "vote") continue;
        // Each command may name a group and a voter of its own, so both are checked again. One
        // that fails is skipped and the rest still count.
        for (const xml::Element* command : xml::children(module.get(), "command")) {
            CVoteGroup* named = FindGroup(xml::attribute(command, "id"));
            const UserId voter = userOf(command, user);
            if (!named || isClosed(*named) || xml::attribute(command, "type") != "submit" ||
                !users.HasSay(sender, voter))
                continue;
            // My own answers from VoteSubmit come back this way, and are merged by the same
            // function that put them into the copy there.
            if (voter == routine_.Me().id) MergeMyAnswers(*named, ReadAnswers(command), voter);
            else MergeSubmission(*named, command, voter);
        }
    }
    // One report for the whole message, with the group and user found at the top, however many
    // commands were merged.
    Report(&IVoteEvent::OnVoteSubmit, *group, user);
}
