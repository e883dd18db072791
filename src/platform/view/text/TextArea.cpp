/*
 * Lets a text input of several lines scroll and grow with its text. Pans, wheel turns and cursor
 * moves all end in scrollTo(), which limits the offset and shifts the editor's item. Layout sets
 * the height before it scrolls again, because the limit depends on that height.
 */
#include <cmath>

#include "platform/core/Callback.h"
#include "platform/view/base/Gesture.h"
#include "platform/view/text/TextInputPrivate.h"

namespace ui {

TextArea::TextArea(const QRectF& frame, const QString& placeholder, const QFont& font)
    : TextInput(frame, font, true) {
    setPlaceholder(placeholder);
    auto* pan = addGesture<PanGesture>(
        [this](PanGesture& pan) {
            scrollTo(scrolled_ - pan.translation().y());
            // scrolled_ already holds this movement; without the reset the next call would add it
            // again.
            pan.setTranslation({});
        },
        PanGesture::Direction::Vertical);
    pan->shouldBegin = [this, pan](const Touch&) {
        return !takesDrags() && scrollsBy(pan->translation().y());
    };
}

void TextArea::setGrows(int fewestLines, int mostLines, double greatestHeight) {
    fewestLines_ = fewestLines;
    mostLines_ = mostLines;
    greatestHeight_ = greatestHeight;
    setNeedsLayout();
}

double TextArea::contentHeight() const {
    const auto margins = textMargins();
    const auto& editor = private_->editor;
    return (editor ? editor->contentHeight() : 0) + margins.top() + margins.bottom();
}

void TextArea::layoutSubviews() {
    TextInput::layoutSubviews();
    textChanged();
    scrollTo(scrolled_);
}

bool TextArea::wheelTurned(const Wheel& wheel) {
    if (!scrollsBy(wheel.delta.y())) return false;
    scrollTo(scrolled_ - wheel.delta.y());
    return true;
}

// False where the offset is at its limit in that direction: no pan begins then, and the wheel turn
// is reported as unused.
bool TextArea::scrollsBy(double way) const {
    return private_->editor && cut(scrolled_ - way) != scrolled_;
}

double TextArea::cut(double scrolled) const {
    // Content of 300 in a height of 100 scrolls from 0 to 200; content that fits stays at 0.
    return std::clamp(scrolled, 0.0, std::max(contentHeight() - height(), 0.0));
}

void TextArea::textChanged() {
    const auto& editor = private_->editor;
    if (!editor || mostLines_ <= 0) return;
    const auto margins = textMargins();
    const double line = editor->contentHeight() / std::max(editor->lines(), 1);
    const int lines = std::clamp(editor->lines(), fewestLines_, mostLines_);
    const double needed =
        std::min(std::ceil(lines * line) + margins.top() + margins.bottom(), greatestHeight_);
    if (needed == height()) return;
    call(willChangeHeight, needed);
    setHeight(needed);
}

void TextArea::cursorMoved() {
    const auto cursor = private_->editor->cursorRect();
    const auto margins = textMargins();
    const double room = height() - margins.top() - margins.bottom();
    // Moves no further than needed: with room for 60 and a cursor from 100 to 120, the offset ends
    // between 60 and 100. The max keeps the bounds in order when the cursor is higher than the
    // room.
    scrollTo(std::clamp(scrolled_, cursor.bottom() - room,
                        std::max(cursor.top(), cursor.bottom() - room)));
}

void TextArea::scrollTo(double scrolled) {
    scrolled_ = cut(scrolled);
    auto& item = private_->editor->item();
    item.setY(textMargins().top() - scrolled_);
    item.setHeight(std::max(contentHeight(), height()) - textMargins().top()); // takes presses
    private_->showCursor();
}

} // namespace ui
