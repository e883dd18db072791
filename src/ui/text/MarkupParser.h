#pragma once

#include <vector>

#include "platform/view/text/TextLayout.h"

/// A picture that a text asks for, by the name of its file.
struct MarkupImage {
    int width = 0; // points
    int height = 0;
    QString fileName; // never a path; empty when there was none or it was one
    int location = 0; // of its placeholder character
};

/// Reads chat texts with font and img tags. One parser serves one text: the style and the list of
/// pictures go on from call to call.
class MarkupParser {
public:
    ui::StyledText attrStringFromMarkup(const QString& markup);
    static QString escapedString(const QString& text);

    // The style of the text that follows
    QString font = "ArialMT";
    QColor color = Qt::black;
    QColor strokeColor = Qt::white;
    float strokeWidth = 0; // in hundredths of the font's size; below 0 the letters are filled too

    std::vector<MarkupImage> images;

private:
    void readTag(const QString& tag, ui::StyledText& text);
    void readFont(const QString& tag);
    void readImage(const QString& tag, ui::StyledText& text);
};
