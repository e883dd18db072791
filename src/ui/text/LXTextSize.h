#pragma once

#include <cmath>

#include "platform/view/text/TextLayout.h"

/// The size that a text needs when it is wrapped within the width, not rounded.
inline QSizeF getCGSizeWithString(const QString& text, const QFont& textFont,
                                  const QSizeF& sizeMake) {
    return ui::TextLayout(ui::StyledText(text, textFont), sizeMake.width()).size();
}

/// On one line; the width is rounded up to whole points.
inline QSizeF getCGSizeWithString(const QString& text, const QFont& textFont) {
    const auto size = getCGSizeWithString(text, textFont, {1e6, 1e6});
    return {std::ceil(float(size.width())), size.height()};
}
