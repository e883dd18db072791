#pragma once

#include "app/views/PlainLook.h"

/// What the screens of the catalogue share.
namespace course {

std::vector<ui::NamedPicture> pictures();

ui::Label* addParagraph(ui::View* parent, double size, const QColor& color = artwork::ink);
ui::StyledText spaced(const QString& text, double size, double lineSpacing,
                      const QColor& color = artwork::ink);
double heightOf(const ui::StyledText& text, double width);

// A popup as large as the window comes from below it, and is removed when it is back there.
void slideIn(const platform::Living* owner, ui::View* popup);
void slideOut(ui::View* popup);

} // namespace course
