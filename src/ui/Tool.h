#pragma once

#include <optional>

#include "platform/view/controls/Button.h"
#include "platform/view/pictures/ImageView.h"
#include "platform/view/text/Label.h"

/// Makes views with the application's usual settings. The caller places and owns them. A font size
/// of 0 stands for the 12 point font and 1 for the bold one.
class Tool {
public:
    static ui::Label* z_LabWithText(const QString& text, double alignment,
                                    std::optional<QColor> color,
                                    double fontSize); // alignment: 0 left, 1 centred, 2 right
    static ui::Button* z_BtnWithTitle(const QString& title, std::optional<QColor> titleColor,
                                      double titleFont, const QString& bgImg, int tag);
    static ui::ImageView* z_ImageWithName(const QString& name);
    static ui::View* z_ViewWithColor(const QColor& color, const QString& imageColor);
};
