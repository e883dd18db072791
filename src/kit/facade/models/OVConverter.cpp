#include "kit/facade/models/OVConverter.h"

#include <array>

#include "kit/facade-base/SiteValues.h"
#include "kit/room/doc/KtDocument.h"
#include "kit/room/qa/CQaQuestion.h"
#include "kit/room/vote/CVoteGroup.h"

namespace OVConverter {
namespace {

constexpr std::array<std::string_view, 3> questionTypes{"single", "multi", "text"};

QPointF pointOf(const AnnoPoint& point) { return QPointF(point.x, point.y); }

QRectF rectOf(const AnnoBox& box) {
    return {QPointF(box.left, box.bottom), QPointF(box.right, box.top)};
}

template <class Model>
std::shared_ptr<Model> annoOf(const KtAnnoBase& anno) {
    auto model = std::make_shared<Model>();
    model->annoID = anno.id;
    model->pageID = anno.pageId;
    model->docID = anno.docId;
    return model;
}

template <class Model>
std::shared_ptr<Model> strokedOf(const auto& anno) {
    auto model = annoOf<Model>(anno);
    model->lineSize = anno.lineSize;
    model->lineColor = convertFromColor(anno.color);
    return model;
}

// The model of each kind. An extended kind begins with that of its plain one.

template <class Model = OVAnnoPoint>
std::shared_ptr<Model> modelOf(const KtAnnoPointer& anno) {
    auto model = annoOf<Model>(anno);
    model->point = pointOf(anno.point);
    return model;
}

auto modelOf(const KtAnnoPointerEx& anno) {
    auto model = modelOf<OVAnnoPointEx>(anno);
    model->pointType = anno.pointerType;
    return model;
}

template <class Model = OVAnnoFreePen>
std::shared_ptr<Model> modelOf(const KtAnnoFreepen& anno) {
    auto model = strokedOf<Model>(anno);
    model->points = each<QList<QPointF>>(anno.points, pointOf);
    model->isHighlight = anno.highlight;
    return model;
}

auto modelOf(const KtAnnoFreepenEx& anno) {
    auto model = modelOf<OVAnnoFreePenEx>(anno);
    model->stepType = anno.stepType;
    return model;
}

template <class Model = OVAnnoLine>
std::shared_ptr<Model> modelOf(const KtAnnoLine& anno) {
    auto model = strokedOf<Model>(anno);
    model->startPoint = QPointF(anno.box.left, anno.box.top);
    model->endPoint = QPointF(anno.box.right, anno.box.bottom);
    return model;
}

auto modelOf(const KtAnnoLineEx& anno) {
    auto model = modelOf<OVAnnoLineEx>(anno);
    model->lineType = anno.lineType;
    return model;
}

auto modelOf(const KtAnnoCircle& anno) {
    auto model = strokedOf<OVAnnoCircle>(anno);
    model->rect = rectOf(anno.box);
    return model;
}

auto modelOf(const KtAnnoRect& anno) {
    auto model = strokedOf<OVAnnoRect>(anno);
    model->rect = rectOf(anno.box);
    return model;
}

auto modelOf(const KtAnnoText& anno) {
    auto model = annoOf<OVAnnoText>(anno);
    model->text = text(anno.text);
    model->textColor = convertFromColor(anno.color);
    model->fontSize = anno.fontSize;
    model->point = QPointF(anno.box.left, anno.box.top);
    return model;
}

auto modelOf(const KtAnnoCleaner& anno) {
    auto model = annoOf<OVAnnoCleaner>(anno);
    model->removedAnnoID = anno.removedId;
    return model;
}

// Each write() copies into the routine's record what a model says beyond its ids and its line.

AnnoPoint placeOf(const QPointF& point) { return {qRound(point.x()), qRound(point.y())}; }

AnnoBox boxOf(const QPointF& from, const QPointF& to) {
    return {qRound(from.x()), qRound(from.y()), qRound(to.x()), qRound(to.y())};
}

uint32_t colorOf(const QColor& color) {
    return uint32_t(color.red() | color.green() << 8 | color.blue() << 16);
}

void write(const OVAnnoPoint& model, KtAnnoPointer& anno) { anno.point = placeOf(model.point); }

void write(const OVAnnoPointEx& model, KtAnnoPointerEx& anno) {
    write(static_cast<const OVAnnoPoint&>(model), static_cast<KtAnnoPointer&>(anno));
    anno.pointerType = model.pointType;
}

void write(const OVAnnoFreePen& model, KtAnnoFreepen& anno) {
    anno.points = each<std::vector<AnnoPoint>>(model.points, placeOf);
    anno.highlight = model.isHighlight;
}

void write(const OVAnnoFreePenEx& model, KtAnnoFreepenEx& anno) {
    write(static_cast<const OVAnnoFreePen&>(model), static_cast<KtAnnoFreepen&>(anno));
    anno.stepType = StrokeStep(model.stepType);
}

void write(const OVAnnoShape& model, KtAnnoShape& anno) {
    anno.box = boxOf(model.rect.bottomLeft(), model.rect.topRight());
}

void write(const OVAnnoLine& model, KtAnnoLine& anno) {
    anno.box = boxOf(model.startPoint, model.endPoint);
}

void write(const OVAnnoLineEx& model, KtAnnoLineEx& anno) {
    write(static_cast<const OVAnnoLine&>(model), static_cast<KtAnnoLine&>(anno));
    anno.lineType = model.lineType;
}

void write(const OVAnnoText& model, KtAnnoText& anno) {
    anno.box = boxOf(model.point, model.point);
    anno.text = model.text.toStdString();
    anno.color = colorOf(model.textColor);
    anno.fontSize = model.fontSize;
}

void write(const OVAnnoCleaner& model, KtAnnoCleaner& anno) {
    anno.removedId = model.removedAnnoID;
}

template <class Model, class Anno>
std::shared_ptr<KtAnnoBase> recordOf(const OVAnnoBase& base) {
    const auto& model = static_cast<const Model&>(base);
    auto anno = std::make_shared<Anno>();
    anno->id = model.annoID;
    anno->pageId = model.pageID;
    anno->docId = model.docID;
    if constexpr (std::derived_from<Model, OVAnnoStroked>) {
        anno->lineSize = model.lineSize;
        anno->color = colorOf(model.lineColor);
    }
    write(model, *anno);
    return anno;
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
    for (const uint32_t role :
         {ROLE_ORGANIZER, ROLE_PRESENTER, ROLE_PANELIST, ROLE_ATTENDEE, ROLE_WEB_ATTENDEE}) {
        if (roleBits & role) return OVUserRole(role);
    }
    return OVUserRole::Attendee;
}

OVBroadcastJoinResult convertFromJoinResult(int result) {
    const bool isKnown = result >= 0 && result <= int(OVBroadcastJoinResult::LastRefusal);
    return isKnown ? OVBroadcastJoinResult(result) : OVBroadcastJoinResult::UnknownError;
}

OVBroadcastStatus convertFromSTATE(STATE state) {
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
    return visitAnno(
        anno, [](const auto& typed) -> std::shared_ptr<OVAnnoBase> { return modelOf(typed); });
}

std::shared_ptr<KtAnnoBase> convertFromOVAnno(const OVAnnoBase& anno) {
    switch (anno.type) {
        case AnnoType::Point:
            return recordOf<OVAnnoPoint, KtAnnoPointer>(anno);
        case AnnoType::FreePen:
            return recordOf<OVAnnoFreePen, KtAnnoFreepen>(anno);
        case AnnoType::Text:
            return recordOf<OVAnnoText, KtAnnoText>(anno);
        case AnnoType::Circle:
            return recordOf<OVAnnoCircle, KtAnnoCircle>(anno);
        case AnnoType::Rect:
            return recordOf<OVAnnoRect, KtAnnoRect>(anno);
        case AnnoType::Line:
            return recordOf<OVAnnoLine, KtAnnoLine>(anno);
        case AnnoType::LineEx:
            return recordOf<OVAnnoLineEx, KtAnnoLineEx>(anno);
        case AnnoType::PointEx:
            return recordOf<OVAnnoPointEx, KtAnnoPointerEx>(anno);
        case AnnoType::FreePenEx:
            return recordOf<OVAnnoFreePenEx, KtAnnoFreepenEx>(anno);
        case AnnoType::Cleaner:
            break;
    }
    return recordOf<OVAnnoCleaner, KtAnnoCleaner>(anno);
}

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

CVoteQuestion convertFromInvestigationQuestion(const OVInvestigationQuestion& question) {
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

CVoteResultItem convertFromInvestigationMyAnswer(const OVInvestigationMyAnswer& answer) {
    return {answer.questionID.toStdString(), answer.optionID.toStdString(),
            answer.essayAnswer.toStdString()};
}

} // namespace OVConverter
