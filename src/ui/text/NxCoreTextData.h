#pragma once

#include <vector>

#include "platform/view/text/TextLayout.h"

/// A picture inside a laid-out text.
struct CoreTextImageData {
    QString imageURL;
    int position = 0;     // of its placeholder character
    QRectF imagePosition; // empty until it is placed
};

/// A text laid out for one width, with its pictures. Made once, then only read.
class NxCoreTextData {
public:
    NxCoreTextData() = default;
    NxCoreTextData(const ui::StyledText& content, double width)
        : content_(content), ctFrame_(content, width) {}

    const ui::StyledText& content() const { return content_; }
    const ui::TextLayout& ctFrame() const { return ctFrame_; }
    double height() const { return ctFrame_.size().height(); }

    /// The first picture goes where the first box of the text is, and so on.
    void setImageArray(std::vector<CoreTextImageData> images);
    const std::vector<CoreTextImageData>& imageArray() const { return imageArray_; }

private:
    void fillImagePosition();

    ui::StyledText content_;
    ui::TextLayout ctFrame_;
    std::vector<CoreTextImageData> imageArray_;
};
