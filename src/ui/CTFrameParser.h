#pragma once

#include <QVariant>

#include "ui/NxCoreTextData.h"

namespace ui {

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
    static NxCoreTextData parseAttributedContent(const StyledText& text,
                                                 const CTFrameParserConfig& config);

    /// What all texts look like; for callers that build a text of their own.
    static TextStyle attributesWithConfig(const CTFrameParserConfig& config);

    // The steps
    static StyledText loadData(const QVariantList& content, const CTFrameParserConfig& config,
                               std::vector<CoreTextImageData>& imageArray);
    static StyledText parseKestrinAttributedContentFromNSDictionary(
        const QVariantMap& item, const CTFrameParserConfig& config);
    static StyledText parseImageDataFromNSDictionary(const QVariantMap& item,
                                                     const CTFrameParserConfig& config);
};

} // namespace ui
