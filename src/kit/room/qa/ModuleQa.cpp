/*
 * Keeps the questions and answers of a class and tells the sink of each change. Calls from outside
 * only send messages; the list changes when a message arrives, my own included. Arriving bytes are
 * decoded on the worker, then posted to the main thread, where ProcessData hands them to a
 * handler. The list and its index by id are therefore left to the main thread, and the worker must
 * not touch them. The state bits travel apart from this, as a shared resource. Each message
 * carries the number of the class it arrived in, and a new class makes older ones void.
 */
#include "kit/room/qa/ModuleQa.h"

#include <algorithm>

#include <zlib.h>

#include "kit/base/core/Bytes.h"
#include "kit/base/core/TimeValue.h"
#include "kit/room/config/Config.h"
#include "kit/room/module/Texts.h"
#include "kit/room/qa/QaXml.h"
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/users/UserMgr.h"
#include "kit/room/web/CWebServiceAccess.h"

namespace {

constexpr uint16_t RESOURCE_QA_STATE = 12;

// One switch for all instances. Only the value 1 makes OnData skip a history.
std::atomic<int> historyOff{0};

std::string onOneLine(const std::string& text) {
    // Each character is replaced by itself, so "a\r\nb" gets two spaces between a and b.
    return ReplaceAll(ReplaceAll(ReplaceAll(text, "\r", " "), "\t", "  "), "\n", " ");
}

/// Empty when the history is broken, or names a length that zlib can't make of its data.
std::string unpacked(const pdu_qa_history& history) {
    constexpr uint64_t longest = 64 << 20;
    // Tested before the string is allocated, so a few bytes can't ask for a huge buffer: 1000
    // bytes of data may name at most 1,165,536. Deflate reaches about 1032 to 1, so 1100 leaves
    // some room.
    if (history.length > std::min<uint64_t>(1100 * history.data.size() + 65536, longest)) return {};
    std::string bytes(history.length, '\0');
    uLongf length = bytes.size();
    const int result = uncompress(reinterpret_cast<Bytef*>(bytes.data()), &length,
                                  asBytes(history.data).data(), history.data.size());
    // uncompress has put the real size into length. Data shorter than announced is cut to that;
    // data that is longer fails and gives an empty text.
    bytes.resize(result == Z_OK ? length : 0);
    return bytes;
}

} // namespace

ModuleQa::ModuleQa(RoutineCore& routine) : ModuleBase(routine) {}

ModuleQa::~ModuleQa() = default;

void ModuleQa::SetHistoryOff(int off) { historyOff = off; }

bool ModuleQa::AddQuestion(const std::string& text) {
    logInfo("ModuleQa::AddQuestion, session ready=", IsReady(), ", content=", text, " this=", this);
    const UserInfo& me = routine_.Me();
    const CQaQuestion question{.id = NewUuid(),
                               .content = text,
                               .ownerName = me.name,
                               .ownerId = me.id,
                               .time = secondsSince1970()};
    // Nothing is added to the list here. The question shows up once HandleQuestion gets it, and
    // true only means that it was sent.
    return SendToServer(pdu_qa_question{question, GetMyNodeId()}, true);
}

bool ModuleQa::AddAnswer(const std::string& questionId, const std::string& text) {
    const CQaQuestion* question = QuestionFor("AddAnswer", questionId);
    if (!question) return false;
    const UserInfo& me = routine_.Me();
    const CQaAnswer answer{NewUuid(), text, me.name, me.id, secondsSince1970()};
    const pdu_qa_question asked{*question, GetMyNodeId()};
    // The answer goes out before the publish message, because HandlePublish takes no answer from
    // its message. When this send fails, the later steps are left out.
    if (!SendToAll(pdu_qa_answer{asked, answer}, true)) return false;

    // Exists only after Begin has found a push address. The outcome of this post doesn't affect
    // the result.
    if (webAccess_) {
        const std::string& confId = routine_.GetConfig().launch.meeting.confId;
        webAccess_->PostMessage("reply-question", answerDocument(confId, *question, answer), false);
    }
    return SendToAll(pdu_qa_publish{asked, answer}, true);
}

bool ModuleQa::Publish(const std::string& questionId, bool publish) {
    const CQaQuestion* question = QuestionFor("Publish", questionId);
    if (!question) return false;
    // Taking back needs only a command, while publishing sends the question along.
    if (!publish) return SendCommand(*question, QA_CMD_UNPUBLISH);
    return SendToAll(pdu_qa_publish{.asked = {*question, GetMyNodeId()}}, true);
}

bool ModuleQa::Push2Panelist(const std::string& questionId) {
    const CQaQuestion* question = QuestionFor("Push2Panelist", questionId);
    return question && SendCommand(*question, QA_CMD_PUSH);
}

bool ModuleQa::Assign2Panelist(const std::string& questionId, UserId user) {
    const CQaQuestion* question = QuestionFor("Assign2Panelist", questionId);
    if (!question) return false;
    // No user means that the assignment is lifted, so there is nobody to look up in the roster.
    if (user == UserId{}) return SendCommand(*question, QA_CMD_ASSIGN);

    const UserInfo* panelist = routine_.GetUserTable().FindUser(user);
    if (!panelist)
        logInfo("ModuleQa::Assign2Panelist, can not find user, id=", user, " this=", this);
    return panelist && SendCommand(*question, QA_CMD_ASSIGN, toNumber(user), panelist->name);
}

bool ModuleQa::SetReplyByVoice(const std::string& questionId, bool byVoice) {
    const CQaQuestion* question = QuestionFor("SetReplyByVoice", questionId);
    // byVoice travels as 1 or 0, and HandleCommand sets the tag for 1 alone.
    return question && SendCommand(*question, QA_CMD_TAG_AUDIO, byVoice, tagAudioXml(*question));
}

bool ModuleQa::NowReplyingByVoice(const std::string& questionId, bool replying) {
    const CQaQuestion* question = QuestionFor("NowReplyingByVoice", questionId);
    if (!question) return false;
    // The number runs against the flag: 0 says that the reply begins, 1 that it is over.
    // HandleCommand reads it the same way.
    if (replying) return SendCommand(*question, QA_CMD_HIGHLIGHT, 0, highlightXml(*question));
    return SendCommand(*question, QA_CMD_HIGHLIGHT, 1, cancelHighlightXml(*question));
}

bool ModuleQa::NowReplyingByText(const std::string& questionId, uint32_t duration) {
    const CQaQuestion* question = QuestionFor("NowReplyingByText", questionId);
    // Names the question by its serial, unlike the commands, so the receiver looks it up by serial
    // too.
    return question && SendToAll(pdu_qa_replying_text{question->serial, duration}, true);
}

bool ModuleQa::SetState(bool autoPush, bool autoPublish, bool enabled) {
    logInfo("ModuleQa::SetState, session ready=", IsReady(), ", bAutoPushQuestion=", autoPush,
            ", bAutoPublishQuestion=", autoPublish, ", bQAEnable=", enabled, " this=", this);
    if (!IsReady()) return false;
    // A bool times a flag is the flag or 0: true, false, true gives AutoPush | Enabled. The new
    // state stays here even when the request below fails.
    state_ = autoPush * AutoPush | autoPublish * AutoPublish | enabled * Enabled;
    return GetResources().SetValue(RESOURCE_QA_STATE, state_);
}

void ModuleQa::OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                                 IFileBlock* fileBlock) {
    // Has to come first, since IsReady depends on what the base takes from the result.
    ModuleBase::OnRegisterConfirm(result, resources, fileBlock);
    logInfo("ModuleQa::OnRegisterConfirm, isReady = ", IsReady(),
            ", server failover = ", IsFailover(), " this=", this);
    if (IsReady()) Begin();
    // The sink hears of a failed join as well. State and questions follow only after a good one.
    routine_.Sink<IQaEvent>()->OnQaJoinConfirm(IsReady());
    if (!IsReady()) return;
    ReportState();
    // Questions kept over a rejoin are reported again. The loop runs over a copy, since a sink
    // that changes class would clear the list under it.
    for (const CQaQuestion& question : std::list(questions_)) Report(question, QA_ASKED);
}

void ModuleQa::OnNewClass() {
    // Messages of the old class may still wait on the worker or the main thread. The new number
    // makes ProcessData drop them.
    ++classNumber_;
    state_ = AutoPush | Enabled;
    // The index holds iterators into the list, so the two have to be emptied together.
    byId_.clear();
    questions_.clear();
}

void ModuleQa::OnUpdateResource(const std::vector<MeetingResourceUpdate>& updates) {
    ModuleBase::OnUpdateResource(updates);
    const auto state = GetResources().GetValue(RESOURCE_QA_STATE);
    if (!state) return;
    state_ = *state;
    // Runs after an update of any resource, so the sink may be told the same state again.
    ReportState();
}

CQaQuestion* ModuleQa::QueryQuestionById(const std::string& id) {
    // The pointer is good until the question is replaced by a newer version or the class changes.
    if (const auto entry = byId_.find(id); entry != byId_.end()) return &*entry->second;
    logInfo("ModuleQa::QueryQuestionById, can not find question, id=", id, " this=", this);
    return nullptr;
}

CQaQuestion* ModuleQa::QueryQuestionBySerialNumber(uint32_t serial) {
    const auto question = std::ranges::find(questions_, serial, &CQaQuestion::serial);
    if (question != questions_.end()) return &*question;
    logInfo("ModuleQa::QueryQuestionBySerialNumber, can not find question, SerialNumber=", serial,
            " this=", this);
    return nullptr;
}

// The common first step of the calls on a question. Null stands for no ready session as well as
// for an unknown id, and the callers then send nothing.
const CQaQuestion* ModuleQa::QuestionFor(const char* operation, const std::string& id) {
    logInfo("ModuleQa::", operation, ", session ready=", IsReady(), ", question id=", id,
            " this=", this);
    return IsReady() ? QueryQuestionById(id) : nullptr;
}

bool ModuleQa::SendCommand(const CQaQuestion& question, QaCommand command, uint64_t number,
                           std::string text) {
    return SendToAll(pdu_qa_command{command, question.serial, question.id, number, std::move(text)},
                     true);
}

void ModuleQa::Begin() {
    // A state that the session already has wins over mine. Without one, mine is published for the
    // others.
    if (const auto state = GetResources().GetValue(RESOURCE_QA_STATE)) state_ = *state;
    else GetResources().SetValue(RESOURCE_QA_STATE, state_);

    pdu_qa_history_request request;
    for (const CQaQuestion& question : questions_)
        request.value = std::max(request.value, question.serial);
    SendToServer(request);

    const std::string& pushUrl = routine_.GetConfig().settings.qa.pushUrl;
    if (pushUrl.empty()) return;
    // The object is kept over rejoins, while Init runs each time with the address of the current
    // settings.
    if (!webAccess_) webAccess_ = std::make_unique<CWebServiceAccess>();
    webAccess_->Init(pushUrl, nullptr, {.timeout = 60s});
}

void ModuleQa::ReportState() {
    routine_.Sink<IQaEvent>()->OnQaState(state_ & AutoPush, state_ & AutoPublish, state_ & Enabled);
}

// The sink gets a copy, since it may go to another class while it looks at this one.
void ModuleQa::Report(CQaQuestion question, QaQuestionStatus status) {
    routine_.Sink<IQaEvent>()->OnQaQuestion(question, status);
}

void ModuleQa::OnData(SendFlags, UserId sender, std::string_view bytes) {
    // The class number is taken on arrival. Taken later, it could already be that of the next
    // class.
    const Origin origin{sender, classNumber_};
    if (moduleTypeOf(bytes) != pdu_qa_history::type) {
        // The bytes are copied because the view needn't outlive this call. Live messages use the
        // same worker as the history, so that a command doesn't overtake the question it is about.
        return worker_.Post([this, copy = std::string(bytes), origin] {
            PostToMain(
                [this, pdu = decodeModulePdu<QaPdu>(copy), origin] { ProcessData(pdu, origin); });
        });
    }
    logInfo("ModuleQa::ReceiveData, zipData lenght=", bytes.size(),
            " , _history_off = ", historyOff.load(), " this=", this);
    // The sender is judged here, for the whole history. Its messages are then handled with sender
    // 0 and keep the author names they bring.
    if (historyOff == 1 || !routine_.GetUserTable().HasSay(sender)) return;
    worker_.Post([this, copy = std::string(bytes), fromServer = Origin{{}, classNumber_}] {
        UnpackHistory(copy, fromServer);
    });
}

// Runs on the worker, so it may only decode and post.
void ModuleQa::UnpackHistory(std::string_view bytes, Origin origin) {
    // The main thread takes ten portions in a heartbeat, and shows what they bring.
    constexpr size_t portionSize = 64;

    pdu_qa_history history;
    if (!fromBytes(bytes, history)) return;
    const std::string messages = unpacked(history);
    CDataPackage package = CDataPackage::View(messages.data(), messages.size());

    std::vector<QaPdu> portion;
    const auto deliver = [&] {
        // exchange hands the full portion over and leaves an empty one to fill. 150 messages go
        // out as 64, 64 and 22.
        PostToMain([this, pdus = std::exchange(portion, {}), origin] {
            for (const QaPdu& pdu : pdus) ProcessData(pdu, origin);
        });
    };
    for (QaPdu pdu;
         package.GetPackageLength() > 0 && QaPdu::DecodePdu(package, pdu) == RESULT_OK;) {
        // The destructor waits for this piece of work, so a long history has to give up early. The
        // portion begun is lost with it.
        if (worker_.IsEnding()) return logInfo("QaProcessAsync::OnMsgHandled: stop notify");
        portion.push_back(pdu);
        if (portion.size() == portionSize) deliver();
    }
    deliver();
    logInfo("QaProcessAsync::OnMsgHandled: finished");
}

void ModuleQa::ProcessData(const QaPdu& pdu, Origin origin) {
    // A message that arrived in class 4 is dropped once OnNewClass has made it 5.
    if (origin.classNumber != classNumber_) return;
    const bool isText = pdu.Dispatch(
        [&](const pdu_qa_question& message) { HandleQuestion(message, origin.sender); },
        [&](const pdu_qa_answer& message) { HandleAnswer(message, origin.sender); },
        [&](const pdu_qa_publish& message) { HandlePublish(message, origin.sender); });
    // The three handlers above check the sender themselves, because an author may change what is
    // his own. Commands and typing notices have no such exception, so one check covers them.
    if (!isText && routine_.GetUserTable().HasSay(origin.sender))
        pdu.Dispatch(this, &ModuleQa::HandleCommand, &ModuleQa::HandleReplyingText);
}

/// False for a message in another's name. Takes the name of a participant from the roster.
bool ModuleQa::CheckAuthor(UserId id, std::string& name, UserId sender) const {
    const UserMgr& users = routine_.GetUserTable();
    if (!users.MayWriteFor(id, sender)) return false;
    // History entries come with sender 0, and their names stay as written.
    if (sender == UserId{}) return true;
    const auto bearsIt = [&](const UserInfo* user) { return user->name == name; };
    if (const UserInfo* author = users.FindUser(id)) name = author->name;
    else if (std::ranges::any_of(users.GetUsers(), bearsIt)) name.clear();
    return true;
}

void ModuleQa::HandleQuestion(pdu_qa_question message, UserId sender) {
    CQaQuestion& asked = message.question;
    if (!CheckAuthor(asked.ownerId, asked.ownerName, sender)) return;
    asked.content = onOneLine(asked.content);
    // A new id gets an entry whose iterator points nowhere yet. It must be filled below before
    // anything else looks the id up, so no return may come between for a new question.
    const auto [entry, isNew] = byId_.try_emplace(asked.id);
    if (!isNew) {
        // Asks about the owner on record, not the one in the message, who could be anybody that
        // names this id.
        if (!routine_.GetUserTable().HasSay(sender, entry->second->ownerId)) return;
        questions_.erase(entry->second);
    }
    // A newer version replaces the old one whole and moves to the end of the list.
    entry->second = questions_.insert(questions_.end(), std::move(asked));
    Report(questions_.back(), QA_ASKED);
}

void ModuleQa::HandleAnswer(pdu_qa_answer message, UserId sender) {
    CQaAnswer& answer = message.answer;
    // Only the id of the question sent along counts; its other fields are ignored.
    CQaQuestion* question = QueryQuestionById(message.asked.question.id);
    if (!question || !CheckAuthor(answer.ownerId, answer.ownerName, sender)) return;
    answer.content = onOneLine(answer.content);
    const auto given = std::ranges::find(question->answers, answer.id, &CQaAnswer::id);
    // As with questions, the stored answer's owner decides who may replace it.
    if (given != question->answers.end() && !routine_.GetUserTable().HasSay(sender, given->ownerId))
        return;
    // Removing the old version first keeps ids unique, and an edited answer moves to the end. The
    // iterator given is no longer valid after this.
    std::erase_if(question->answers, [&](const CQaAnswer& old) { return old.id == answer.id; });
    question->answers.push_back(std::move(answer));
    Report(*question, QA_ANSWERED);
}

void ModuleQa::HandlePublish(const pdu_qa_publish& message, UserId sender) {
    CQaQuestion* question = QueryQuestionById(message.asked.question.id);
    if (!question || !routine_.GetUserTable().HasSay(sender, question->ownerId)) return;
    // An answer in the message is not taken over; it has to arrive through HandleAnswer.
    question->published = true;
    Report(*question, QA_PUBLISHED);
}

void ModuleQa::HandleCommand(const pdu_qa_command& message) {
    CQaQuestion* question = QueryQuestionById(message.id);
    if (!question) return;
    uint8_t& voice = question->m_bTaggedAudio;
    // A command that isn't listed changes nothing and is not reported.
    switch (message.command) {
        case QA_CMD_UNPUBLISH:
            question->published = false;
            return Report(*question, QA_UNPUBLISHED);
        case QA_CMD_PUSH:
            question->pushed = true;
            return Report(*question, QA_PUSHED);
        case QA_CMD_TAG_AUDIO:
            voice &= ~QA_VOICE_TAGGED;
            if (message.m_numParam == 1) voice |= QA_VOICE_TAGGED;
            return Report(*question, QA_AUDIO_TAG);
        case QA_CMD_ASSIGN:
            // The number is the panelist's id here, and 0 leaves the question without one.
            question->assigneeId = UserId{message.m_numParam};
            question->assigneeName = message.text;
            return Report(*question, QA_ASSIGNED);
        case QA_CMD_HIGHLIGHT:
            // Only the tag survives, so replying and replied never stand together. A tagged
            // question being answered has 0x5; number 1 turns that into 0x3.
            voice &= QA_VOICE_TAGGED;
            if (message.m_numParam == 0) voice |= QA_VOICE_REPLYING;
            if (message.m_numParam == 1) voice |= QA_VOICE_REPLIED;
            logInfo(
                "ModuleQa::ProcessData, PDU_TYPE_QA_COMMAND == QA_CMD_HIGHLIGHT, pdu.m_numParam = ",
                message.m_numParam, ", m_bTaggedAudio = ", voice, " this=", this);
            return Report(*question, QA_VOICE_REPLY);
    }
}

void ModuleQa::HandleReplyingText(const pdu_qa_replying_text& message) {
    // A passing notice: the sink is told, and the question itself stays as it is.
    if (const CQaQuestion* question = QueryQuestionBySerialNumber(message.serial))
        Report(*question, QA_REPLYING_BY_TEXT);
}
