#include "local-service/live/class/Teacher.h"

#include <algorithm>
#include <sstream>

#include "kit/base/core/TextUtil.h"
#include "kit/base/core/Xml.h"
#include "kit/media/MediaEngines.h"
#include "kit/room/chat/ChatMessages.h"
#include "kit/room/qa/CQaQuestion.h"
#include "kit/room/users/UserMgr.h"
#include "local-service/live/LiveServer.h"
#include "local-service/live/class/SampleClasses.h"

namespace local::live {
namespace {

using std::chrono::milliseconds;

constexpr uint64_t teacherNumber = toNumber(SampleClasses::teacher);
constexpr uint32_t redPen = 0x3539e5;
constexpr uint8_t penWidth = 4;
constexpr auto thinkingTime = 2s;
constexpr size_t mostReplies = 20; // that wait

const std::string answerToQuestion =
    "问得好。先判断极限的类型,再选方法,课后我把这道题的详解发给大家。";
const std::string answerToRemark = "收到!有不明白的地方随时提问。";

UserInfo classmate(const Lesson& lesson, const std::string& name) {
    const auto place = std::ranges::find(lesson.classmates, name) - lesson.classmates.begin();
    UserInfo user;
    user.id = UserId{teacherNumber + 1 + place};
    user.name = name;
    user.role = name == "助教" ? ROLE_PANELIST : ROLE_ATTENDEE;
    return user;
}

bool isOfTheCast(const Lesson& lesson, UserId user) {
    return toNumber(user) - teacherNumber <= lesson.classmates.size();
}

const std::string& replyTo(const std::string& text) {
    const auto holds = [&](const char* mark) { return text.find(mark) != std::string::npos; };
    const bool asks = std::ranges::any_of(std::array{"?", "\uff1f", "吗", "什么", "怎么"}, holds);
    return asks ? answerToQuestion : answerToRemark;
}

/// From "x,y".
AnnoPoint pointOf(const std::string& text) {
    AnnoPoint point;
    char comma = 0;
    std::istringstream(text) >> point.x >> comma >> point.y;
    return point;
}

} // namespace

Teacher::Teacher(LiveServer& server, std::string confId, const Lesson& lesson)
    : Studio(lesson),
      server_(server),
      confId_(std::move(confId)),
      lesson_(lesson),
      routine_(CreateRoutine({.audio = [this] { return CreateAudioEngine(*this); },
                              .video = [] { return CreateVideoEngine(); }})) {
    routine_->SetRoomEvent(this);
    routine_->SetAudioEvent(this);
    routine_->SetVideoEvent(this);
    routine_->SetAsEvent(this);
    routine_->SetDocEvent(this);
    routine_->SetChatEvent(this);
    routine_->SetQaEvent(this);
    routine_->ConnectWithKeyValue(launchText(server_, confId_, SampleClasses::teacher, "方老师",
                                             ROLE_ORGANIZER | ROLE_PRESENTER));
    left_ = !routine_->RoomJoin();
    timer_.Schedule(this, 40ms);
}

bool Teacher::isAttended() const {
    return std::ranges::any_of(routine_->GetUserTable().GetUsers(), [this](const UserInfo* user) {
        return !isOfTheCast(lesson_, user->id);
    });
}

void Teacher::skipTo(milliseconds time) {
    const milliseconds round = lesson_.length();
    time_ += (time % round + round - time_ % round) % round;
}

void Teacher::OnTimer(CTimerWrapper*) {
    // After a stall she goes on where she was.
    const uint32_t now = GetTickCount();
    const milliseconds passed{std::min(now - std::exchange(lastTick_, now), 500u)};
    if (!ready_ || !showSlides() || !isAttended()) return;

    play(time_, time_ + passed);
    time_ += passed;
    followScript();
    if (replies_.empty() || replies_.front().due > time_) return;
    replies_.front().give();
    replies_.pop_front();
}

/// False until the server has granted an id for them.
bool Teacher::showSlides() {
    if (slides_ != 0) return true;
    const KtDocument* document = routine_->DocOpen("求极限的方法.pptx");
    if (!document) return false;
    slides_ = document->id;
    for (const KtPage& slide : lesson_.slides) routine_->DocTranslateData(slides_, slide);
    return routine_->DocTranslateEnd(slides_, true);
}

// One cue at a time, also after a skip: a session refuses bursts.
void Teacher::followScript() {
    const auto& cues = lesson_.cues;
    const Lesson::Cue& next = cues[cuesDone_ % cues.size()];
    if (next.time + lesson_.length() * static_cast<int64_t>(cuesDone_ / cues.size()) > time_)
        return;
    ++cuesDone_;
    perform(next);
}

// What she says is in the voice already.
void Teacher::perform(const Lesson::Cue& cue) {
    if (cue.verb == "page") turnTo(cue.part);
    if (cue.verb == "step")
        routine_->DocGotoAnimation(slides_, cue.part, std::stoi(cue.rest), true);
    if (cue.verb == "draw") drawShape(cue.part, cue.rest);
    if (cue.verb == "stroke") drawStroke(cue.part, cue.rest);
    if (cue.verb == "chat") letClassmateChat(cue.rest);
    if (cue.verb == "share") share(cue.rest == "on");
}

// Without what the last round has left on the page.
void Teacher::turnTo(uint32_t page) {
    if (time_ >= lesson_.length()) routine_->DocRemoveAllAnno(slides_, page);
    routine_->DocGotoAnimation(slides_, page, 0, false);
    routine_->DocGotoPage(slides_, page, true);
}

/// The description is that of a record's annotation, without its opening and closing.
void Teacher::drawShape(uint32_t page, const std::string& description) {
    const auto command = xml::parse("<command " + description + "</command>");
    const AnnoPoint from = pointOf(xml::childText(command.get(), "p"));
    const AnnoPoint to = pointOf(xml::childText(command.get(), "ep"));
    const auto draw = [&](KtAnnoShape&& shape) {
        shape.box = {from.x, from.y, to.x, to.y};
        shape.color = redPen;
        shape.lineSize = penWidth;
        routine_->DocAddAnno(slides_, page, shape);
    };
    if (xml::number<int>(command.get(), "type") == ANNO_CIRCLE) draw(KtAnnoCircle());
    else draw(KtAnnoRect());
}

void Teacher::drawStroke(uint32_t page, const std::string& points) {
    std::istringstream words(points);
    KtAnnoFreepenEx stroke;
    stroke.color = redPen;
    stroke.lineSize = penWidth;
    for (std::string point; words >> point;) {
        stroke.stepType = stroke.points.empty() ? STROKE_START
                          : words.eof()         ? STROKE_END
                                                : STROKE_CONTINUE;
        stroke.points = {pointOf(point)};
        routine_->DocAddAnno(slides_, page, stroke);
    }
}

void Teacher::letClassmateChat(const std::string& nameAndText) {
    const size_t blank = nameAndText.find(' ');
    const UserInfo writer = classmate(lesson_, nameAndText.substr(0, blank));
    const std::string text = nameAndText.substr(blank + 1);
    server_.chatAs(confId_, writer.id, chatXml(writer, true, text, text));
}

void Teacher::share(bool on) {
    sharing_ = on;
    on ? routine_->AsBegin(false) : routine_->AsEnd();
}

void Teacher::replySoon(std::function<void()> give) {
    if (replies_.size() < mostReplies) replies_.push_back({time_ + thinkingTime, std::move(give)});
}

// Here and below: also after a lost connection, and on a server that knows nothing of the class.
void Teacher::OnRoomJoin(int result, UserId, bool) {
    left_ = result != 0;
    if (left_) return;
    std::vector<MeetingUserInfo> classmates;
    for (const std::string& name : lesson_.classmates) {
        const UserInfo user = classmate(lesson_, name);
        classmates.push_back({.userId = user.id, .role = user.role, .name = name});
    }
    server_.addVisitors(confId_, classmates);
    routine_->RoomPublish(STATE_RUNNING);
}

void Teacher::OnAudioJoinConfirm(bool ready) {
    if (ready) routine_->AudioMicOpen();
}

void Teacher::OnVideoJoinConfirm(bool ready) {
    if (ready) routine_->VideoOpenCamera();
}

void Teacher::OnVideoUserJoin(const UserInfo& user) {
    if (user.id == SampleClasses::teacher) routine_->VideoActive(user.id, true);
}

void Teacher::OnAsJoinConfirm(bool ready) {
    if (ready && sharing_) share(true);
}

void Teacher::OnChatPublic(const UserInfo& from, const std::string& text, const std::string&) {
    if (isOfTheCast(lesson_, from.id)) return;
    replySoon([this, reply = '@' + xmlEscape(from.name) + ' ' + replyTo(text)] {
        routine_->ChatSendToPublic(reply, reply);
    });
}

void Teacher::OnChatPrivate(const UserInfo& from, const std::string& text, const std::string&) {
    replySoon([this, to = from.id, reply = replyTo(text)] {
        routine_->ChatSendToUser(reply, reply, to);
    });
}

void Teacher::OnQaQuestion(const CQaQuestion& question, QaQuestionStatus status) {
    if (status == QA_ASKED && question.answers.empty())
        replySoon([this, id = question.id] { routine_->QaAddAnswer(id, answerToQuestion); });
}

} // namespace local::live
