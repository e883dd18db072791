/*
 * Turns a list of text and picture entries into one styled text with a list of its pictures.
 * loadData walks the entries in order, appends text or a box of the picture's size, and notes
 * where each box stands. The result is laid out for the configured width and then given the
 * pictures. parseContent takes the same way for a plain string, without pictures.
 */
#include "ui/text/CTFrameParser.h"

#include <algorithm>

#include "platform/core/Text.h"

namespace {

// Pictures are made for phones with two pixels a point and shown a little smaller than that.
constexpr double pixelsPerPoint = 2 * 1.5;
// Added to the height of each picture's box and also passed on as its descent.
constexpr double imageDescent = 2;

/// How many widths of its column a picture may be high: whatever the service says, what comes below
/// it can be reached.
constexpr double mostWidthsHigh = 30;

// Goes through a string, so a number and a text with digits are both read; 300 pixels become 100
// points.
double points(const QVariant& pixels) {
    return platform::doubleValue(pixels.toString()) / pixelsPerPoint;
}

} // namespace

NxCoreTextData CTFrameParser::parseArray(const QVariantList& content,
                                         const CTFrameParserConfig& config) {
    std::vector<CoreTextImageData> images;
    // loadData fills images while it builds the text, so they can be moved into the data only
    // after this line.
    auto data = parseAttributedContent(loadData(content, config, images), config);
    data.setImageArray(std::move(images));
    return data;
}

NxCoreTextData CTFrameParser::parseContent(const QString& text, const CTFrameParserConfig& config) {
    return parseAttributedContent(attributesWithConfig(config).append(text), config);
}

NxCoreTextData CTFrameParser::parseAttributedContent(const ui::StyledText& text,
                                                     const CTFrameParserConfig& config) {
    return {text, config.width};
}

// Gives an empty text that carries just the font, colour and line spacing, for the callers to
// append to.
ui::StyledText CTFrameParser::attributesWithConfig(const CTFrameParserConfig& config) {
    ui::StyledText text("", ui::namedFont("ArialMT", config.fontSize), config.textColor);
    text.lineSpacing = config.lineSpace;
    return text;
}

ui::StyledText CTFrameParser::loadData(const QVariantList& content,
                                       const CTFrameParserConfig& config,
                                       std::vector<CoreTextImageData>& imageArray) {
    ui::StyledText text = attributesWithConfig(config);
    for (const QVariant& entry : content) {
        const QVariantMap item = entry.toMap();
        // A missing type reads as an empty string, and such an entry is skipped like one of an
        // unknown type.
        const QString type = item["type"].toString();
        if (type == "txt") {
            text.append(parseKestrinAttributedContentFromNSDictionary(item, config));
        } else if (type == "img") {
            // Must come before the box is appended: the length so far is the position where the
            // box begins, 3 after "abc".
            imageArray.push_back({item["value"].toString(), int(text.text().size()), {}});
            text.append(parseImageDataFromNSDictionary(item, config));
        }
    }
    return text;
}

ui::StyledText CTFrameParser::parseKestrinAttributedContentFromNSDictionary(
    const QVariantMap& item, const CTFrameParserConfig& config) {
    return attributesWithConfig(config).append(item["value"].toString());
}

ui::StyledText CTFrameParser::parseImageDataFromNSDictionary(const QVariantMap& item,
                                                             const CTFrameParserConfig& config) {
    QSizeF size(points(item["w"]), points(item["h"]));
    // A diagram that is wider than a line would lose its right part.
    if (config.width > 0 && size.width() > config.width) {
        // Keeps the proportions: 600 by 400 in a column of 300 becomes 300 by 200.
        size = {config.width, size.height() * config.width / size.width()};
    }
    // In a column of 300 a picture is at most 9000 high, and a negative height becomes 0. Without
    // a positive width there is no column to measure by, and neither limit applies.
    if (config.width > 0)
        size.setHeight(std::clamp(size.height(), 0.0, mostWidthsHigh * config.width));
    return attributesWithConfig(config).appendBox(size + QSizeF(0, imageDescent), imageDescent);
}
