/*
 * Keeps the accepted text and the focus of a text control, and shows them with an editor, a label
 * and a drawn cursor. The editor is made at the first layout or focus; until then text and look
 * wait in Private. Typing arrives in edited(), which works out the change, asks agrees() and then
 * accepts it or resets the editor. insert() reaches the same accept() through replace(), while
 * setText() skips both the question and onChange. begin() ends the input that the shared
 * InputPanel holds, so focus passes from one to the next.
 */
#include "platform/view/text/TextInput.h"

#include <QFontInfo>
#include <QFontMetricsF>
#include <QQuickWindow>
#include <cmath>

#include "platform/core/Callback.h"
#include "platform/view/base/TouchDispatcher.h"
#include "platform/view/base/Window.h"
#include "platform/view/text/InputPanel.h"
#include "platform/view/text/TextInputPrivate.h"

namespace ui {
namespace {

using namespace std::chrono_literals;

/// What was done to a text: the selection or the cursor tell which of several equal letters it was.
Change changeBetween(const QString& before, const QString& now,
                     const TextEditor::Selection& selection, int cursor) {
    const int selected = selection.end - selection.start;
    const auto rest = QStringView(before).mid(selection.end);
    // With 1 to 3 selected in "hello" and now "hXlo", both sides still fit: {1, 2, "X"}. The size
    // check keeps the sides from overlapping: "aXa" with the X selected, turned into "a", would
    // count -1 typed letters.
    if (selected > 0 && now.startsWith(QStringView(before).left(selection.start)) &&
        now.size() >= selection.start + rest.size() && now.endsWith(rest)) {
        const auto typed = now.size() - selection.start - rest.size();
        return {selection.start, selected, now.mid(selection.start, typed)};
    }
    int same = 0; // at the end, not beyond the cursor
    // Typing "a" behind the first letter of "aa" gives "aaa" with the cursor at 2. At most 3 - 2 =
    // 1 letter counts as the same end, so the insertion is found at 1, not at 0.
    const int mostSame = int(std::min(now.size() - cursor, before.size()));
    while (same < mostSame && before[before.size() - 1 - same] == now[now.size() - 1 - same])
        ++same;
    int start = 0;
    // Letters counted at the end can't count at the start too, or the length below could turn
    // negative.
    const int mostStart = int(std::min(now.size(), before.size())) - same;
    while (start < mostStart && before[start] == now[start]) ++start;
    return {start, int(before.size()) - same - start, now.mid(start, now.size() - same - start)};
}

} // namespace

TextInput::TextInput(const QRectF& frame, const QFont& font, bool severalLines)
    : View(frame), private_(new Private(*this, severalLines)) {
    private_->look.font = font;
    setClips(true);
}

TextInput::~TextInput() { InputPanel::shared().hide(this); }

QString TextInput::text() const { return private_->text; }

void TextInput::setText(const QString& text) {
    auto& p = *private_;
    if (text == p.text && !(p.editor && p.editor->isComposing())) return;
    p.text = text.isNull() ? QString("") : text;
    if (!p.editor) return;
    p.editor->setText(p.text);
    p.editor->select({0, 0, int(p.text.size())});
    p.showLabel();
    textChanged();
}

void TextInput::setPlaceholder(const QString& placeholder, const QColor& color) {
    private_->placeholder = placeholder;
    private_->placeholderColor = color;
    setNeedsLayout();
}

QString TextInput::placeholder() const { return private_->placeholder; }

void TextInput::setKeyboard(Keyboard keyboard) {
    private_->look.keyboard = keyboard;
    private_->showLook();
}

void TextInput::setReturnKey(ReturnKey key) {
    private_->look.returnKey = key;
    private_->showLook();
}

void TextInput::focus() {
    auto& p = *private_;
    if (p.focused) return;
    // Outside a window the wish is only noted: didMoveToWindow() fulfils it, unfocus() withdraws
    // it.
    p.wantsFocus = !shownIn();
    if (p.wantsFocus) return;
    p.makeEditor();
    InputPanel::shared().settle();
    p.editor->item().forceActiveFocus();
    p.begin(); // also while the window itself has no focus
}

void TextInput::unfocus() {
    private_->wantsFocus = false;
    private_->end();
}

bool TextInput::isFocused() const { return private_->focused; }

void TextInput::takeComposed() {
    if (private_->editor) private_->editor->takeComposed();
}

// An empty selection has its place in the cursor alone. With 2 to 5 selected the change is {2, 3,
// text}; without an editor the text goes to the end.
void TextInput::insert(const QString& text) {
    auto& p = *private_;
    const int end = int(p.text.size());
    const auto at = p.editor ? p.editor->selection() : TextEditor::Selection{end, end, end};
    const int start = at.start < at.end ? at.start : at.cursor;
    p.replace({start, at.end > at.start ? at.end - at.start : 0, text});
}

void TextInput::setInputView(View* view) {
    private_->inputView = view;
    if (isFocused()) InputPanel::shared().show(this);
}

View* TextInput::inputView() const { return private_->inputView.get(); }

QString TextInput::shownText() const {
    if (text().isEmpty()) return placeholder();
    return private_->look.isHidden ? QString(text().size(), u'•') : text();
}

void TextInput::layoutSubviews() {
    auto& p = *private_;
    p.makeEditor();
    const QRectF place = bounds().marginsRemoved(textMargins());
    // The editor gets its place first: showLabel() compares the text's width with it, and
    // showCursor() reckons from it.
    p.editor->item().setPosition(place.topLeft());
    p.editor->item().setSize(place.size());
    p.showLabel();
    p.showCursor();
}

void TextInput::didMoveToWindow() {
    auto& p = *private_;
    if (!shownIn()) return p.end();
    if (p.wantsFocus) focus();
}

/// Qt would go on typing into what nobody sees.
void TextInput::itemChange(ItemChange change, const ItemChangeData& data) {
    View::itemChange(change, data);
    if (change != ItemVisibleHasChanged || data.boolValue || !isFocused()) return;
    // Visibility is looked at again later, so an input that is shown again by then keeps its
    // focus.
    platform::later(this, [this] {
        if (!isVisible()) unfocus();
    });
}

bool TextInput::takesDrags() const { return isFocused() && !Window::shared().touches().isFinger(); }

/// The editor gets presses itself: it has put the cursor there.
void TextInput::touchEnded(const Touch& touch) {
    if (contains(touch.position)) focus();
}

void TextInput::Private::makeEditor() {
    if (editor) return;
    editor = TextEditor::make(&view, severalLines);
    showLook();
    editor->setText(text);
    editor->select({0, 0, int(editor->text().size())}); // she goes on behind it
    // The handlers are set after the text and selection, so filling the editor is not taken for
    // typing.
    editor->onText = [this] { edited(); };
    editor->onCursor = [this] {
        view.cursorMoved();
        showCursor();
    };
    editor->onReturn = [this] { return view.onReturn && view.onReturn(); };
    editor->onFocus = [this](bool has) {
        if (has) return begin();
        // The next field ends this one; and a window in the background comes back to where it was.
        const auto* window = view.window();
        if (!window || !window->isActive()) return;
        const auto* next = window->activeFocusItem();
        if (next && dynamic_cast<TextInput*>(next->parentItem())) return;
        end();
    };
    // setText() leaves this call out while there is no editor, so a subclass learns here of text
    // set before.
    view.textChanged();
}

void TextInput::Private::showLook() {
    if (!editor) return;
    editor->setLook(look);
    view.setNeedsLayout();
}

/// A label stands for the text while there is none, and while a line at rest has no room for all of
/// it: so that ends in dots.
void TextInput::Private::showLabel() {
    // Hidden text must not count as cut, because the label would show it in plain letters.
    const bool isCut = !severalLines && !focused && !look.isHidden &&
                       editor->contentWidth() > editor->item().width();
    const bool isEmpty = text.isEmpty() && !placeholder.isEmpty() && !editor->isComposing();
    // Opacity leaves the item able to take presses and focus, which an invisible Qt Quick item is
    // not.
    editor->item().setOpacity(isCut ? 0 : 1);
    if (!isCut && !isEmpty && !label) return;
    if (!label) {
        label = view.add<Label>();
        label->setTouchable(false);
    }
    label->setHidden(!isCut && !isEmpty);
    label->setText(isCut ? text : placeholder);
    label->setFont(look.font);
    label->setTextColor(isCut ? Qt::black : placeholderColor);
    if (!severalLines) label->setShrinksToWidth(isCut ? 1 : 0.75);
    QRectF place = view.bounds().marginsRemoved(view.textMargins());
    if (severalLines) { // on the base line of what will be typed
        const double ascent = TextLayout(StyledText("x", look.font), 0).lines().front().ascent;
        place.translate(0, std::round(QFontMetricsF(look.font).ascent() - ascent));
        place.setHeight(label->sizeThatFits(place.size()).height());
    }
    label->setFrame(place);
}

/// The cursor is steady while it moves, then it blinks.
void TextInput::Private::showCursor() {
    const auto selection = editor->selection();
    const bool shown = focused && selection.start == selection.end;
    if (!shown) blink.stop();
    if (!cursor && !shown) return;
    if (!cursor) {
        cursor = view.add<View>();
        cursor->setBackgroundColor(rgb(52, 149, 232));
        cursor->setTouchable(false);
    }
    cursor->setHidden(!shown);
    if (!shown) return;
    const QPointF middle = editor->cursorRect().center() + editor->item().position();
    const double height = std::round(QFontInfo(look.font).pixelSize() * 1.3);
    // In an editor at 0 that is 100 wide, x is at most 99 and the cursor covers 98 to 100, so it
    // doesn't stick out.
    const double x = std::min(middle.x(), editor->item().x() + editor->item().width() - 1);
    cursor->setFrame(x - 1, middle.y() - height / 2, 2, height);
    blink.every(530ms, [this] { cursor->setHidden(!cursor->isHidden()); });
}

/// The editor has changed its text. That counts once the delegate has agreed.
void TextInput::Private::edited() {
    const QString now = editor->text();
    if (now == text) { // only what is still composed has changed
        showLabel();
        return view.textChanged();
    }
    // The delegate may call setText() while it is asked, so the old text is kept for comparison.
    const QString before = text;
    const auto selection = editor->selectionBefore();
    const auto change = changeBetween(before, now, selection, editor->selection().cursor);
    if (agrees(change)) return accept(now);

    editor->setText(text);
    const int end = int(text.size());
    // After a plain refusal the selection from before the key comes back. Its positions mean
    // nothing in a text the delegate has set, so there the cursor goes to the end.
    editor->select(text == before ? selection : TextEditor::Selection{end, end, end});
    showLabel();
}

/// The delegate may have set another text instead: that one counts.
bool TextInput::Private::agrees(const Change& change) const {
    if (!view.shouldChange) return true;
    const QString before = text;
    // The text is compared after the call, so a delegate that sets another one and returns true
    // still stops the proposed change.
    return view.shouldChange(change.start, change.length, change.replacement) && text == before;
}

void TextInput::Private::replace(const Change& change) {
    if (!agrees(change)) return;
    QString now = text;
    now.replace(change.start, change.length, change.replacement);
    if (editor) {
        editor->setText(now);
        const int cursor = change.start + int(change.replacement.size());
        editor->select({cursor, cursor, cursor});
    }
    accept(now);
}

void TextInput::Private::accept(const QString& now) {
    // Set before the calls below, so that textChanged() and onChange read the new text.
    text = now;
    if (editor) showLabel();
    view.textChanged();
    call(view.onChange);
}

void TextInput::Private::begin() {
    if (focused) return;
    focused = true;
    auto& panel = InputPanel::shared();
    // Handing over leaves the panel up between two inputs. The other's onEnd runs before this
    // one's onBegin.
    if (auto* other = panel.input()) other->private_->end(true);
    panel.show(&view);
    showLabel();
    showCursor();
    call(view.onBegin);
}

void TextInput::Private::end(bool handsOver) {
    if (!focused) return;
    // Cleared before the item loses its focus: onFocus may call end() again, which then returns at
    // the check above.
    focused = false;
    if (!handsOver) {
        InputPanel::shared().settle();
        if (editor) editor->item().setFocus(false);
        InputPanel::shared().hide(&view);
    }
    if (editor) {
        showLabel();
        showCursor();
    }
    call(view.onEnd);
}

} // namespace ui
