#pragma once

#include "ui/text/NxCoreTextData.h"

struct CTFrameParserConfig {
    double width = 200;
    double fontSize = 16;
    double lineSpace = 8;
    QColor textColor = Qt::red;
};

/// Lays out the content of questions, options and explanations: a list of items, each a text
/// {"type": "txt", "value": text} or a picture {"type": "img", "value": address, "w", "h": pixels}.
class CTFrameParser {
public:
    static NxCoreTextData parseArray(const QVariantList& content,
                                     const CTFrameParserConfig& config);
    static NxCoreTextData parseContent(const QString& text, const CTFrameParserConfig& config);
    static NxCoreTextData parseAttributedContent(const ui::StyledText& text,
                                                 const CTFrameParserConfig& config);

    /// An empty text with the look of all; for callers that build one of their own.
    static ui::StyledText attributesWithConfig(const CTFrameParserConfig& config);

    /// The text of a content with a placeholder for each picture, which it adds to the list.
    static ui::StyledText loadData(const QVariantList& content, const CTFrameParserConfig& config,
                                   std::vector<CoreTextImageData>& imageArray);
    // One item of either kind
    static ui::StyledText parseKestrinAttributedContentFromNSDictionary(
        const QVariantMap& item, const CTFrameParserConfig& config);
    static ui::StyledText parseImageDataFromNSDictionary(const QVariantMap& item,
                                                         const CTFrameParserConfig& config);
};
