/*
 * Holds text and popup helpers for the course screens. spaced styles a text and heightOf measures
 * it for a given width, so a row can be sized before its label exists. slideIn and slideOut are a
 * pair that moves a popup up from below the window and back.
 */
#include "course/CourseLook.h"

#include <cmath>

#include "platform/partners/Partners.h"
#include "platform/view/base/Animation.h"
#include "platform/view/base/Window.h"
#include "platform/view/screens/Covering.h"

namespace course {

static constexpr double slideSeconds = 0.25;

ui::Label* addParagraph(ui::View* parent, double size, const QColor& color) {
    auto* label = plain::addText(parent, {}, {}, size, color);
    label->setLines(0);
    return label;
}

ui::StyledText spaced(const QString& text, double size, double lineSpacing, const QColor& color) {
    ui::StyledText styled(text, ui::systemFont(size), color);
    styled.lineSpacing = lineSpacing;
    return styled;
}

double heightOf(const ui::StyledText& text, double width) {
    // Rounded up, as 40.2 cut to 40 could clip the last line.
    return std::ceil(ui::TextLayout(text, width).size().height());
}

void slideIn(const platform::Living* owner, ui::View* popup) {
    // Placed below the window before it is shown, so it isn't seen in its final place first.
    popup->setTop(ui::screenHeight());
    ui::Window::shared().showOverlay(owner, popup);
    ui::animate(slideSeconds, [popup] { popup->setTop(0); });
}

void slideOut(ui::View* popup) {
    // Taps during the quarter second of the way out no longer reach the popup.
    popup->setTouchable(false);
    ui::coveringChanged().disconnect(popup); // or a page that opens meanwhile would hide it
    ui::animate(
        popup, slideSeconds, [popup] { popup->setTop(ui::screenHeight()); },
        [popup] { popup->removeFromSuperview(); });
}

} // namespace course
