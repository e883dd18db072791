/*
 * Paints annotations straight into the picture of a page. addDocInfo must bring the picture first;
 * addAnnotaion then fits it to the screen's scale, turns each command into a short-lived tool,
 * feeds that the points and lets it draw. Points stay in the page's units, and the painter's scale
 * turns them into pixels. The view gets the result later through showSoon, once for several calls.
 */
#include "kit/replay-facade/documents/VodCreateDoc.h"

#include <QPainter>
#include <QRegularExpression>

#include "kit/facade-base/OVAnno.h"
#include "kit/facade-base/SiteValues.h"
#include "kit/replay-facade/XmlPharse.h"
#include "kit/replay-facade/documents/QdDrawingTools.h"
#include "platform/core/Text.h"
#include "platform/view/base/Window.h"

using platform::doubleValue;
using platform::intValue;

namespace {

constexpr double longestSide = 2048; // pixels; more than a phone shows

QList<QPointF> pointsOf(const XMLElement& command) {
    QList<QPointF> points;
    // Points keep the order of the text, with "ep" treated like "p". A text without a comma is
    // skipped.
    for (const XMLElement& child : command.subElements) {
        const QStringList parts = child.text.split(',');
        if ((child.name == "p" || child.name == "ep") && parts.size() > 1)
            points << QPointF(doubleValue(parts[0].trimmed()), doubleValue(parts[1].trimmed()));
    }
    return points;
}

std::unique_ptr<QdDrawingTool> emptyTool(const XMLElement& command) {
    const auto kind = AnnoType(intValue(command["type"]));
    const int style = intValue(command["style"]);
    switch (kind) {
        case AnnoType::FreePen:
            return std::make_unique<QdDrawingPenTool>();
        case AnnoType::Circle:
            return std::make_unique<QdDrawingEllipseTool>();
        case AnnoType::Rect:
            return std::make_unique<QdDrawingRectangleTool>();
        case AnnoType::Point:
        case AnnoType::PointEx: {
            auto pointer = std::make_unique<QdDrawImageTool>();
            // The older kind has no style of its own here and is always drawn as a handle.
            pointer->imgType = kind == AnnoType::Point ? 1 : style;
            return pointer;
        }
        case AnnoType::Text: {
            auto words = std::make_unique<QdDrawingWordTool>();
            words->drawString = command["text"];
            words->fontSize = doubleValue(command["fontsize"]);
            return words;
        }
        case AnnoType::Line:
        case AnnoType::LineEx: {
            auto line = std::make_unique<QdDrawingLineTool>();
            line->lineType = style;
            return line;
        }
        default:
            return nullptr;
    }
}

} // namespace

void VodCreateDoc::addDocInfo(const QSizeF& pageSize, const QImage& docImage) {
    // Without a usable size the annotations are taken to be in the picture's own pixels.
    pageSize_ = pageSize.isEmpty() ? docImage.size() : pageSize;
    mCurrentImage_ = docImage;
    if (mShowDocView_)
        mShowDocView_->setImage(docImage.isNull() ? ui::Image() : ui::Image(docImage));
}

void VodCreateDoc::addAnnotaion(const QString& strAnnoXML) {
    const auto root = XmlPharse::pharseXml(strAnnoXML);
    // A picture also guarantees that both sides of pageSize_ are above zero, which the division
    // below needs.
    if (!root || mCurrentImage_.isNull()) return;

    // A page of 1024 by 768 at 3 pixels per point gets the scale min(3, 2048 / 1024) = 2, so the
    // picture becomes 2048 by 1536.
    const double scale = std::min(ui::Window::shared().pixelsPerPoint(),
                                  longestSide / std::max(pageSize_.width(), pageSize_.height()));
    const QSize pixels = (pageSize_ * scale).toSize().expandedTo({1, 1});
    // Later calls for the page find the size already right, so what is painted isn't resampled
    // again while the scale stays the same.
    if (mCurrentImage_.size() != pixels)
        mCurrentImage_ =
            mCurrentImage_.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    // QPainter can't paint on every image format, such as those with a colour table.
    mCurrentImage_.convertTo(QImage::Format_ARGB32_Premultiplied);

    for (const XMLElement& command : root->subElements) {
        const auto tool = toolWithCurrentSettings(command);
        if (!tool) continue;
        // Each command gets its own painter, because draw leaves it changed and the next tool
        // needs the plain scale.
        QPainter painter(&mCurrentImage_);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.scale(scale, scale);
        tool->draw(painter);
    }
    showSoon();
}

// The view shares the picture, which the next annotation would have to copy.
void VodCreateDoc::showSoon() {
    // An update that is already waiting will show this change too.
    if (std::exchange(showsSoon_, true)) return;
    platform::later(this, [this] {
        showsSoon_ = false;
        // By now the view may be gone, or a null picture may have ended the page.
        if (mShowDocView_ && !mCurrentImage_.isNull())
            mShowDocView_->setImage(ui::Image(mCurrentImage_));
    });
}

std::unique_ptr<QdDrawingTool> VodCreateDoc::toolWithCurrentSettings(const XMLElement& command) {
    auto tool = emptyTool(command);
    const QList<QPointF> points = pointsOf(command);
    if (!tool || points.isEmpty()) return nullptr;

    tool->antype = intValue(command["type"]);
    tool->lineID = longValue(command["id"]);
    tool->lineWidth = doubleValue(command["linesize"]);
    // Splitting an empty text still gives one part, so color[0] exists. Without a flag, value()
    // below answers "1", which makes a pen stroke half transparent.
    const QStringList color = command["color"].split(',');
    if (command["color"].size() >= 2) tool->lineColor = colorWithHexString(color[0]);
    // Here, unlike on SWF pages, a flag other than 0 is the highlighter's.
    if (AnnoType(tool->antype) == AnnoType::FreePen && doubleValue(color.value(1, "1")) != 0)
        tool->lineAlpha = 0.5;

    tool->setInitialPoint(points.first());
    // Points A, B, C arrive as the start A and then the steps A to B and B to C.
    for (qsizetype i = 1; i < points.size(); ++i) tool->moveFromPoint(points[i - 1], points[i]);
    // A word tool only collects its points while they arrive; its layout is made here, before
    // draw.
    if (AnnoType(tool->antype) == AnnoType::Text) tool->reGetPath(1);
    return tool;
}

QColor VodCreateDoc::colorWithHexString(const QString& text) {
    // The text is upper-cased first, so "0xe53935", "#e53935" and "E53935" all match.
    static const QRegularExpression form("^(?:0X)?#?([0-9A-F]{6})$");
    const auto match = form.match(text.trimmed().toUpper());
    return match.hasMatch() ? QColor(QRgb(match.captured(1).toUInt(nullptr, 16))) : Qt::transparent;
}
