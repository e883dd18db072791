/*
 * Creates labels, buttons, image views and plain views in one call each, with a default where a
 * text colour is left out. Labels and buttons both get their font from fontFor, so a size means
 * the same in either.
 */
#include "ui/Tool.h"

#include "ui/Artwork.h"
#include "ui/text/LXFont.h"

// Only exactly 0 and 1 are special; any other size, such as 15, goes to lx_systemFontOfSize as it
// is.
static QFont fontFor(double size) {
    if (size == 0) return ui::systemFont(12);
    if (size == 1) return ui::boldSystemFont(12);
    return lx_systemFontOfSize(size);
}

// Any alignment other than exactly 1 or 2 ends up on the left.
ui::Label* Tool::z_LabWithText(const QString& text, double alignment, std::optional<QColor> color,
                               double fontSize) {
    const auto side = alignment == 1   ? ui::Alignment::Center
                      : alignment == 2 ? ui::Alignment::Right
                                       : ui::Alignment::Left;
    return new ui::Label({}, text, fontFor(fontSize), color.value_or(artwork::darkGray), side);
}

ui::Button* Tool::z_BtnWithTitle(const QString& title, std::optional<QColor> titleColor,
                                 double titleFont, const QString& bgImg, int tag) {
    auto* button = new ui::Button({}, title, fontFor(titleFont), titleColor.value_or(Qt::white));
    if (!bgImg.isEmpty()) button->setBackgroundImage(ui::Image::named(bgImg));
    // With 0 the button keeps the tag it was made with.
    if (tag) button->setTag(tag);
    return button;
}

ui::ImageView* Tool::z_ImageWithName(const QString& name) {
    return new ui::ImageView(ui::Image::named(name));
}

ui::View* Tool::z_ViewWithColor(const QColor& color, const QString& imageColor) {
    auto* view = new ui::View;
    view->setBackgroundColor(color);
    if (!imageColor.isEmpty()) view->setBackgroundPattern(ui::Image::named(imageColor));
    return view;
}
