/*
 * Builds the small pieces that the download screens have in common: pictures at the left margin,
 * bar buttons, selection boxes and chapter titles. Each function adds its view to the given parent
 * and returns it for further setup.
 */
#include "video/VideoLook.h"

namespace video {

ui::ImageView* addPicture(ui::View* parent, const QString& name, double centerY) {
    auto* picture = parent->add<ui::ImageView>(ui::Image::named(name));
    picture->setLeft(15);
    picture->setCenterY(centerY);
    return picture;
}

ui::Button* addBarButton(ui::View* bar, const QRectF& frame, const QString& title, double fontSize,
                         const QColor& background, std::function<void()> onTap) {
    auto* button = plain::addFilled(bar, frame, title, std::move(onTap));
    button->setFont(ui::systemFont(fontSize));
    button->setBackgroundImage(ui::Image::solid(background));
    return button;
}

ui::Button* addSelectButton(ui::View* row, double rowHeight, std::function<void(bool)> onSelect) {
    // Centered in the row: a height of 78 puts the box at (78 - 40) / 2 = 19.
    auto* button = row->add<ui::Button>(QRectF(5, (rowHeight - 40) / 2, 40, 40));
    button->setImage(ui::Image::named("study_unselected"));
    button->setImage(ui::Image::named("study_selected"), ui::Button::Selected);
    button->setHidden(true);
    button->onTap = [button, onSelect = std::move(onSelect)] {
        // The box flips first, so onSelect gets the new state.
        button->setSelected(!button->isSelected());
        onSelect(button->isSelected());
    };
    return button;
}

ChapterHeader::ChapterHeader(double height, double fontSize, const QColor& line)
    : title(plain::addText(this, {15, 0, ui::screenWidth() - 30, height}, {}, fontSize)) {
    setBackgroundColor(Qt::white);
    plain::addHairline(this, 0, height, line);
}

} // namespace video
