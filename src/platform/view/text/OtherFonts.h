#pragma once

#include <QTextLayout>

namespace ui {

/// The characters that another font than the Chinese one draws as they are meant. They may change
/// their order.
QList<QTextLayout::FormatRange> otherFonts(QString& text);

} // namespace ui
