#pragma once

#include "app/views/PlainLook.h"

class LXViewController;

/// What the screens of the catalogue share.
namespace course {

inline const QColor noteGray(136, 136, 136);
inline const QColor paper(238, 238, 238); // behind cards, and the faintest lines
inline const QColor lineGray(229, 229, 229);
inline const QColor priceOrange(255, 102, 0);

std::vector<ui::NamedPicture> pictures();

ui::Label* addParagraph(ui::View* parent, double size, const QColor& color = artwork::ink);
ui::StyledText spaced(const QString& text, double size, double lineSpacing,
                      const QColor& color = artwork::ink);
double heightOf(const ui::StyledText& text, double width);

// A popup as large as the window comes from below it, and is removed when it is back there.
void slideIn(const platform::Living* owner, ui::View* popup);
void slideOut(ui::View* popup);

void openLink(const QString& url, LXViewController* from);

} // namespace course
