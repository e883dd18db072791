#pragma once

#include <QTextLayout>

namespace ui {

/// The characters that another font than the Chinese one draws as they are meant.
QList<QTextLayout::FormatRange> otherFonts(const QString& text);

} // namespace ui
