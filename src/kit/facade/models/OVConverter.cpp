/*
 * Copies room records into facade models and back, with the lists in questions and votes handled
 * through each. Annotations go another way: convertAnno tries the kinds in turn, Kind::convert
 * checks the class and makes the counterpart, match lists which fields belong together, and the
 * assign overloads change the types. One field list thus serves both directions. Names and
 * contents pass through text() on the way in, where bytes that aren't UTF-8 become a null QString,
 * and through toStdString on the way out.
 */
#include "kit/facade/models/OVConverter.h"

#include <array>
#include <tuple>

#include "kit/facade-base/SiteValues.h"
#include "kit/room/doc/KtDocument.h"
#include "kit/room/qa/CQaQuestion.h"
#include "kit/room/vote/CVoteGroup.h"

namespace OVConverter {
namespace {

// The index of a word is the number of its OVInvestigationQuestionType: 0 for single, 1 for multi,
// 2 for text. Both directions rely on it, so a new type needs the same place in both.
constexpr std::array<std::string_view, 3> questionTypes{"single", "multi", "text"};

// A model and its record say the same in other types. Each of these turns one into the other.

template <class To, class From>
requires(!std::is_class_v<From>)
void assign(To& to, const From& from) {
    // Takes numbers, flags and enums, with no check that the value fits. Sources of class type are
    // kept out and need an overload of their own.
    to = static_cast<To>(from);
}

void assign(QString& to, const std::string& from) { to = text(from); }
void assign(std::string& to, const QString& from) { to = from.toStdString(); }

void assign(QColor& to, uint32_t from) { to = convertFromColor(from); }
// Red goes in the lowest byte and alpha is dropped: red 255, green 128, blue 0 give 255 + 32768 =
// 33023.
void assign(uint32_t& to, const QColor& from) {
    to = uint32_t(from.red() | from.green() << 8 | from.blue() << 16);
}

QPointF pointOf(const AnnoPoint& point) { return QPointF(point.x, point.y); }
AnnoPoint placeOf(const QPointF& point) { return {qRound(point.x()), qRound(point.y())}; }
void assign(QPointF& to, const AnnoPoint& from) { to = pointOf(from); }
void assign(AnnoPoint& to, const QPointF& from) { to = placeOf(from); }
void assign(QList<QPointF>& to, const std::vector<AnnoPoint>& from) {
    to = each<QList<QPointF>>(from, pointOf);
}
void assign(std::vector<AnnoPoint>& to, const QList<QPointF>& from) {
    to = each<std::vector<AnnoPoint>>(from, placeOf);
}

AnnoBox boxOf(const QPointF& from, const QPointF& to) {
    return {qRound(from.x()), qRound(from.y()), qRound(to.x()), qRound(to.y())};
}
// Bottom goes in as the rectangle's first y, so its height is top minus bottom. Left 10, top 80,
// right 50, bottom 20 give a corner at (10, 20), width 40 and height 60.
void assign(QRectF& to, const AnnoBox& from) {
    to = {QPointF(from.left, from.bottom), QPointF(from.right, from.top)};
}
// Undoes the above: for that rectangle bottomLeft() is (10, 80) and topRight() is (50, 20), the
// same two corners the box had.
void assign(AnnoBox& to, const QRectF& from) { to = boxOf(from.bottomLeft(), from.topRight()); }
void assign(QPointF& to, const AnnoBox& from) { to = QPointF(from.left, from.top); }
// A point becomes a box without extent. Since reading back uses left and top alone, the far corner
// of a record's box doesn't survive a round trip.
void assign(AnnoBox& to, const QPointF& from) { to = boxOf(from, from); }
void assign(std::tuple<QPointF&, QPointF&>& to, const AnnoBox& from) {
    // The tuple holds references, so this writes into the model's startPoint and endPoint
    // themselves.
    to = std::tuple(QPointF(from.left, from.top), QPointF(from.right, from.bottom));
}
void assign(AnnoBox& to, const std::tuple<const QPointF&, const QPointF&>& from) {
    to = std::apply(boxOf, from);
}

/// Pairs what the two say, and has each pair copied one way or the other.
void match(auto& model, auto& record, auto copy) {
    // These three are needed in all kinds. The fields after them are copied where the model has
    // them; the test happens at compile time, so a renamed model field would be skipped without an
    // error.
    copy(model.annoID, record.id);
    copy(model.pageID, record.pageId);
    copy(model.docID, record.docId);
    if constexpr (requires { model.lineColor; }) {
        copy(model.lineColor, record.color);
        copy(model.lineSize, record.lineSize);
    }
    if constexpr (requires { model.pointType; }) copy(model.pointType, record.pointerType);
    if constexpr (requires { model.points; }) {
        copy(model.points, record.points);
        copy(model.isHighlight, record.highlight);
    }
    if constexpr (requires { model.stepType; }) copy(model.stepType, record.stepType);
    if constexpr (requires { model.rect; }) copy(model.rect, record.box);
    // The two points share record.box. std::tie lets copy treat them as one value in either
    // direction.
    if constexpr (requires { model.startPoint; })
        copy(std::tie(model.startPoint, model.endPoint), record.box);
    if constexpr (requires { model.lineType; }) copy(model.lineType, record.lineType);
    if constexpr (requires { model.removedAnnoID; }) copy(model.removedAnnoID, record.removedId);
    // Has to be tested before point: a text model has a point too, but its place is in record.box
    // and not in record.point.
    if constexpr (requires { model.text; }) {
        copy(model.text, record.text);
        copy(model.textColor, record.color);
        copy(model.fontSize, record.fontSize);
        copy(model.point, record.box);
    } else if constexpr (requires { model.point; }) {
        copy(model.point, record.point);
    }
}

/// The two classes of a kind of annotation. What is derived from them converts as they do.
template <class Model, class Record>
struct Kind {
    static bool convert(const KtAnnoBase& from, std::shared_ptr<OVAnnoBase>& to) {
        // A record of another class gives null here, and to stays untouched, which lets the next
        // kind be tried.
        const auto* record = dynamic_cast<const Record*>(&from);
        if (!record) return false;
        const auto made = std::make_shared<Model>();
        // auto&& is needed because match also passes the temporary tuple from std::tie, which a
        // plain auto& wouldn't take.
        match(*made, *record, [](auto&& model, const auto& record) { assign(model, record); });
        to = made;
        return true;
    }
    // Runs the same field list backwards: match still gets the model first, and the lambda swaps
    // the two for assign.
    static bool convert(const OVAnnoBase& from, std::shared_ptr<KtAnnoBase>& to) {
        const auto* model = from.as<Model>();
        if (!model) return false;
        const auto made = std::make_shared<Record>();
        match(*model, *made, [](const auto& model, auto& record) { assign(record, model); });
        to = made;
        return true;
    }
};

template <class To>
std::shared_ptr<To> convertAnno(const auto& anno) {
    std::shared_ptr<To> made;
    const auto tryEach = [&]<class... Kinds>(std::tuple<Kinds...>) {
        // The fold stops at the first kind that converts. A KtAnnoPointerEx also passes as a
        // KtAnnoPointer, so with the order reversed it would come out as a plain OVAnnoPoint.
        std::ignore = (Kinds::convert(anno, made) || ...);
    };
    // Each "Ex" is derived from the kind behind it.
    tryEach(std::tuple<Kind<OVAnnoPointEx, KtAnnoPointerEx>, Kind<OVAnnoPoint, KtAnnoPointer>,
                       Kind<OVAnnoFreePenEx, KtAnnoFreepenEx>, Kind<OVAnnoFreePen, KtAnnoFreepen>,
                       Kind<OVAnnoLineEx, KtAnnoLineEx>, Kind<OVAnnoLine, KtAnnoLine>,
                       Kind<OVAnnoCircle, KtAnnoCircle>, Kind<OVAnnoRect, KtAnnoRect>,
                       Kind<OVAnnoText, KtAnnoText>, Kind<OVAnnoCleaner, KtAnnoCleaner>>());
    return made;
}

OVAnswer convertFromAnswer(const CQaAnswer& answer) {
    return {.answerID = text(answer.id),
            .ownerID = userID(answer.ownerId),
            .ownerName = text(answer.ownerName),
            .answerTime = answer.time,
            .answerContent = text(answer.content)};
}

} // namespace

QString text(std::string_view bytes) { return strictUtf8({bytes.data(), std::ssize(bytes)}); }

OVUserInfo convertFromUserInfo(const UserInfo& user) {
    const auto has = [&](uint32_t bit) { return (user.status & bit) != 0; };
    // Null when the bytes aren't UTF-8. The result then carries an empty name instead, while the
    // other texts converted here stay null.
    const QString name = text(user.name);
    return {.userID = userID(user.id),
            .userName = name.isNull() ? "" : name,
            .role = convertFromRoleType(user.role),
            .status = user.status,
            .userType = user.userType,
            .hasMicrophone = has(STATUS_HAS_MIC),
            .hasCamera = has(STATUS_HAS_CAMERA),
            .isMicrophoneOpen = has(STATUS_MIC_OPEN),
            .isCameraOpen = has(STATUS_CAMERA_OPEN),
            .isMicrophoneMute = has(STATUS_MIC_MUTED),
            .isChatForbidden = has(STATUS_CHAT_FORBIDDEN),
            .isVideoActivated = has(STATUS_VIDEO_ACTIVE),
            .isHandup = has(STATUS_HAND_UP),
            .isOrganizer = user.HasRole(ROLE_ORGANIZER)};
}

OVUserRole convertFromRoleType(uint32_t roleBits) {
    // The bits can be combined, and the first match in this list wins: organizer and attendee
    // together come out as organizer. With none of them set the user counts as an attendee.
    for (const uint32_t role :
         {ROLE_ORGANIZER, ROLE_PRESENTER, ROLE_PANELIST, ROLE_ATTENDEE, ROLE_WEB_ATTENDEE}) {
        if (roleBits & role) return OVUserRole(role);
    }
    return OVUserRole::Attendee;
}

OVBroadcastJoinResult convertFromJoinResult(int result) {
    // Codes from 0 to LastRefusal are taken as enumerators without looking for gaps; -1 or
    // LastRefusal + 1 gives UnknownError.
    const bool isKnown = result >= 0 && result <= int(OVBroadcastJoinResult::LastRefusal);
    return isKnown ? OVBroadcastJoinResult(result) : OVBroadcastJoinResult::UnknownError;
}

OVBroadcastStatus convertFromSTATE(STATE state) {
    // Tested first, because any other state that isOn accepts counts as paused.
    if (state == STATE_RUNNING) return OVBroadcastStatus::Running;
    return isOn(state) ? OVBroadcastStatus::Paused : OVBroadcastStatus::Stopped;
}

STATE convertFromOVBroadcastStatus(OVBroadcastStatus status) {
    switch (status) {
        case OVBroadcastStatus::Running:
            return STATE_RUNNING;
        case OVBroadcastStatus::Stopped:
            return STATE_STOPPED;
        case OVBroadcastStatus::Paused:
            return STATE_PAUSED;
    }
    return STATE_NEVER_STARTED;
}

std::shared_ptr<OVDocument> convertFromKtDoc(const KtDocument& document) {
    auto model =
        std::make_shared<OVDocument>(OVDocument{.docID = document.id,
                                                .docName = text(document.name),
                                                .docType = document.type,
                                                .ownerID = userID(document.owner),
                                                .currentPageIndex = document.currentPageIndex,
                                                .savedOnServer = document.savedOnServer});
    for (const auto& page : document.pages) model->pages.emplace(page.id, convertFromPage(page));
    return model;
}

// Annotations aren't taken over: annos starts empty. The animation settings are copied as bytes
// and not through text(), so they needn't be UTF-8.
std::shared_ptr<OVDocPage> convertFromPage(const KtPage& page) {
    return std::make_shared<OVDocPage>(
        OVDocPage{.pageID = page.id,
                  .pageWidth = page.width,
                  .pageHeight = page.height,
                  .pageData = page.bytes,
                  .aniCfg = QByteArray::fromStdString(page.animationConfig),
                  .annos = {}});
}

std::shared_ptr<OVAnnoBase> convertFromAnno(const KtAnnoBase& anno) {
    return convertAnno<OVAnnoBase>(anno);
}

std::shared_ptr<KtAnnoBase> convertFromOVAnno(const OVAnnoBase& anno) {
    return convertAnno<KtAnnoBase>(anno);
}

// Two separate bits of m_bTaggedAudio say whether a voice reply is going on and whether there was
// one, so both flags can be true at once.
OVQuestion convertFromQuestion(const CQaQuestion& question) {
    return {.questionID = text(question.id),
            .questionContent = text(question.content),
            .ownerID = userID(question.ownerId),
            .ownerName = text(question.ownerName),
            .questionTime = question.time,
            .answers = each<QList<OVAnswer>>(question.answers, convertFromAnswer),
            .isPublished = question.published,
            .isAssignedToPanelist = question.pushed,
            .isNowReplyingByVoice = (question.m_bTaggedAudio & QA_VOICE_REPLYING) != 0,
            .isRepliedByVoice = (question.m_bTaggedAudio & QA_VOICE_REPLIED) != 0};
}

// isHaveAnswer isn't set here and keeps its default of false.
OVInvestigation convertFromVoteGroup(const CVoteGroup& group) {
    return {.ID = text(group.id),
            .ownerID = userID(group.owner),
            .theme = text(group.subject),
            .isForce = group.forceAnswer,
            .isPublished = group.published,
            .isResultPublished = group.resultPublished,
            .hasTerminated = group.finished,
            .users = each<QList<qint64>>(group.users, userID),
            .questions =
                each<QList<OVInvestigationQuestion>>(group.questions, convertFromVoteQuestion)};
}

OVInvestigationQuestion convertFromVoteQuestion(const CVoteQuestion& question) {
    // An unknown word leaves the search at end() and counts as 0, single choice; "multi" is found
    // at 1 and gives multiple choice.
    const auto type = std::ranges::find(questionTypes, question.type);
    return {.ID = text(question.id),
            .content = text(question.subject),
            .essayAnswer = text(question.essayAnswer),
            .questionType = OVInvestigationQuestionType(
                type == questionTypes.end() ? 0 : type - questionTypes.begin()),
            .options = each<QList<OVInvestigationOption>>(question.options, convertFromVoteAnswer),
            .totalSumOfUsers = question.total,
            .users = each<QList<qint64>>(question.users, userID),
            .score = question.score};
}

OVInvestigationOption convertFromVoteAnswer(const CVoteAnwser& option) {
    return {.ID = text(option.id),
            .content = text(option.content),
            .isCorrectItem = option.correct,
            .isSelected = option.selected,
            .totalSumOfUsers = option.total,
            .users = each<QList<qint64>>(option.users, userID)};
}

OVInvestigationMyAnswer convertFromVoteResultItem(const CVoteResultItem& answer) {
    return {text(answer.questionId), text(answer.optionId), text(answer.essay)};
}

CVoteGroup convertFromInvestigation(const OVInvestigation& investigation) {
    return {.forceAnswer = investigation.isForce,
            .published = investigation.isPublished,
            .resultPublished = investigation.isResultPublished,
            .finished = investigation.hasTerminated,
            .owner = userId(investigation.ownerID),
            .id = investigation.ID.toStdString(),
            .subject = investigation.theme.toStdString(),
            .questions = each<std::vector<CVoteQuestion>>(investigation.questions,
                                                          convertFromInvestigationQuestion),
            .users = each<std::vector<UserId>>(investigation.users, userId)};
}

// Score and total have 64 bits in the model and are cut to 32 for the record. A larger number
// keeps its low half, so 4294967297 becomes 1.
CVoteQuestion convertFromInvestigationQuestion(const OVInvestigationQuestion& question) {
    // Unsigned, so a negative type becomes a huge number and fails the same bound check. Such a
    // type is written as an empty word, which reads back as single choice.
    const auto type = size_t(question.questionType);
    return {
        .score = uint32_t(question.score),
        .total = uint32_t(question.totalSumOfUsers),
        .id = question.ID.toStdString(),
        .subject = question.content.toStdString(),
        .essayAnswer = question.essayAnswer.toStdString(),
        .type = std::string(type < questionTypes.size() ? questionTypes[type] : ""),
        .options = each<std::vector<CVoteAnwser>>(question.options, convertFromInvestigationOption),
        .users = each<std::vector<UserId>>(question.users, userId)};
}

CVoteAnwser convertFromInvestigationOption(const OVInvestigationOption& option) {
    return {.correct = option.isCorrectItem,
            .selected = option.isSelected,
            .total = uint32_t(option.totalSumOfUsers),
            .id = option.ID.toStdString(),
            .content = option.content.toStdString(),
            .users = each<std::vector<UserId>>(option.users, userId)};
}

// The values go in by position, and the three sources have the same type, so a swapped pair would
// compile.
CVoteResultItem convertFromInvestigationMyAnswer(const OVInvestigationMyAnswer& answer) {
    return {answer.questionID.toStdString(), answer.optionID.toStdString(),
            answer.essayAnswer.toStdString()};
}

} // namespace OVConverter
