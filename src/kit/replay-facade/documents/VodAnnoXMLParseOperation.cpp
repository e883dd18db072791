/*
 * Pulls tokens from the XML reader and builds one annotation at a time. startElement makes
 * workingEntry_ from a command's attributes, endElement gives it the points and words gathered in
 * workingPropertyString_, and endCommand moves it into workingArray_. Pieces of a freehand stroke
 * are joined by id through strokes_, whose plain pointers rely on the array's shared ownership. An
 * instance serves one main() call, which gives the array away at its end.
 */
#include "kit/replay-facade/documents/VodAnnoXMLParseOperation.h"

#include "kit/base/core/CLogWrapper.h"
#include "kit/facade-base/SiteValues.h"
#include "platform/core/Callback.h"
#include "platform/core/Text.h"

namespace {

/// "#rrggbb,flag". A stroke with the flag 0 is a highlighter's.
QColor colorFromHexString(const QString& text, bool isStroke) {
    const QStringList parts = text.split(',');
    if (parts.size() != 2) {
        logWarn("颜色取值错误");
        return {};
    }
    // mid(1) drops the "#", so "#e53935,1" gives 0xe53935. The colour is opaque at first, and only
    // a freehand stroke looks at the flag.
    QColor color(QRgb(std::strtoul(parts[0].mid(1).toUtf8().constData(), nullptr, 16)));
    if (isStroke && longValue(parts[1]) == 0) color.setAlphaF(0.5);
    return color;
}

std::shared_ptr<OVAnnoBase> emptyAnno(qint64 kind) {
    // Compared as a 64-bit number, before the cast could narrow it. A kind within the range that
    // has no case below gives null as well.
    if (kind < qint64(AnnoType::Point) || kind > qint64(AnnoType::FreePenEx)) return nullptr;
    switch (AnnoType(kind)) {
        case AnnoType::FreePen:
        case AnnoType::FreePenEx:
            return std::make_shared<OVAnnoFreePenEx>();
        case AnnoType::Cleaner:
            return std::make_shared<OVAnnoCleaner>();
        case AnnoType::Text:
            return std::make_shared<OVAnnoText>();
        case AnnoType::Circle:
            return std::make_shared<OVAnnoCircle>();
        case AnnoType::Rect:
            return std::make_shared<OVAnnoRect>();
        case AnnoType::LineEx:
            return std::make_shared<OVAnnoLineEx>();
        case AnnoType::PointEx:
            return std::make_shared<OVAnnoPointEx>();
        default:
            return nullptr;
    }
}

std::shared_ptr<OVAnnoBase> annoOf(const QXmlStreamAttributes& attributes) {
    const auto text = [&](const char* name) { return attributes.value(name).toString(); };
    const auto byte = [&](const char* name) { return quint8(longValue(text(name))); };
    auto anno = emptyAnno(longValue(text("type")));
    if (!anno) return nullptr;

    anno->annoID = longValue(text("id"));
    auto* stroke = anno->as<OVAnnoFreePenEx>();
    // "begin", "add" and "end" become 1, 2 and 3. A missing or unknown flag has the index -1 and
    // becomes 0.
    if (stroke)
        stroke->stepType = quint8(QStringList{"begin", "add", "end"}.indexOf(text("flag")) + 1);
    if (auto* stroked = anno->as<OVAnnoStroked>()) {
        stroked->lineSize = byte("linesize");
        stroked->lineColor = colorFromHexString(text("color"), stroke);
    }
    if (auto* words = anno->as<OVAnnoText>()) {
        words->fontSize = byte("fontsize");
        words->textColor = colorFromHexString(text("color"), false);
    }
    if (auto* line = anno->as<OVAnnoLineEx>()) line->lineType = byte("style");
    if (auto* pointer = anno->as<OVAnnoPointEx>()) pointer->pointType = byte("style");
    if (auto* cleaner = anno->as<OVAnnoCleaner>())
        cleaner->removedAnnoID = longValue(text("removed"));
    return anno;
}

} // namespace

VodAnnoXMLParseOperation::VodAnnoXMLParseOperation(const QByteArray& xml) : reader_(xml) {
    reader_.setNamespaceProcessing(false);
}

OVAnnos VodAnnoXMLParseOperation::main() {
    while (!reader_.atEnd()) {
        reader_.readNext();
        if (reader_.isStartElement()) startElement();
        // The reader may deliver one text in several tokens, so each is appended.
        if (reader_.isCharacters() && storingCharacterData_)
            workingPropertyString_ += reader_.text();
        if (reader_.isEndElement()) endElement();
    }
    // An error also makes atEnd() true. Commands that ended before it are still returned; one that
    // was open stays behind in workingEntry_.
    if (reader_.hasError()) call(errorHandler, reader_.errorString());
    return std::move(workingArray_);
}

// Characters are collected from a point's start to the start of the next element, so the words of
// a text are what follows its point.
void VodAnnoXMLParseOperation::startElement() {
    const auto name = reader_.qualifiedName();
    // An unknown kind leaves this null, and endElement then ignores the points inside the command.
    if (name == u"command") workingEntry_ = annoOf(reader_.attributes());
    storingCharacterData_ = name == u"p" || name == u"ep";
    workingPropertyString_.clear();
}

void VodAnnoXMLParseOperation::endElement() {
    // Emptied at each end tag, so that a point's numbers don't run into the words: with
    // <p>10,20</p>Hello</command> the first end tag takes "10,20" and the second "Hello".
    const QString text = std::exchange(workingPropertyString_, {}).trimmed();
    if (!workingEntry_) return;
    const auto name = reader_.qualifiedName();
    if (name == u"p" || name == u"ep") return takePoint(text, name == u"ep");
    if (name != u"command") return;
    if (auto* words = workingEntry_->as<OVAnnoText>()) words->text = text;
    endCommand();
}

void VodAnnoXMLParseOperation::takePoint(const QString& text, bool isEnd) {
    const QStringList parts = text.split(',');
    if (parts.size() != 2) return logWarn("解析坐标点出错");
    const QPointF point(platform::doubleValue(parts[0]), platform::doubleValue(parts[1]));

    if (auto* shape = workingEntry_->as<OVAnnoShape>()) {
        // The start must come before the end: moveTopLeft keeps the size, and setBottomRight then
        // stretches the rectangle. 60,330 followed by 900,490 gives 840 by 160.
        if (isEnd) shape->rect.setBottomRight(point);
        else shape->rect.moveTopLeft(point);
    }
    if (auto* line = workingEntry_->as<OVAnnoLine>())
        (isEnd ? line->endPoint : line->startPoint) = point;
    if (isEnd) return;
    if (auto* stroke = workingEntry_->as<OVAnnoFreePen>()) stroke->points << point;
    if (auto* words = workingEntry_->as<OVAnnoText>()) words->point = point;
    if (auto* pointer = workingEntry_->as<OVAnnoPoint>()) pointer->point = point;
}

void VodAnnoXMLParseOperation::endCommand() {
    auto anno = std::exchange(workingEntry_, nullptr);
    if (auto* piece = anno->as<OVAnnoFreePenEx>()) {
        // emplace fails for a known id. The first piece then takes the new step and points, and
        // keeps its place, colour and width, while the new piece is dropped.
        const auto [known, isNew] = strokes_.emplace(piece->annoID, piece);
        if (!isNew) {
            known->second->stepType = piece->stepType;
            known->second->points << piece->points;
            return;
        }
    }
    workingArray_.push_back(std::move(anno));
}
