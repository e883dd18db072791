#include "platform/view/text/TextEditor.h"

#include <private/qquicktextedit_p.h>
#include <private/qquicktextinput_p_p.h>

#include <QQuickTextDocument>
#include <QRegularExpression>
#include <QSyntaxHighlighter>
#include <QTextBlock>
#include <algorithm>
#include <utility>

#include "platform/core/Callback.h"
#include "platform/core/PlainText.h"
#include "platform/core/Text.h"
#include "platform/view/text/InputPanel.h"
#include "platform/view/text/OtherFonts.h"
#include "platform/view/text/TextInput.h"

namespace ui {
namespace {

Qt::InputMethodHints hintsFor(Keyboard keyboard) {
    switch (keyboard) {
        case Keyboard::Text:
            return Qt::ImhNone;
        case Keyboard::Number:
            return Qt::ImhDigitsOnly;
        case Keyboard::Phone:
            return Qt::ImhDialableCharactersOnly;
        case Keyboard::Email:
            return Qt::ImhEmailCharactersOnly;
        case Keyboard::Url:
            return Qt::ImhUrlCharactersOnly;
        case Keyboard::Decimal:
            return Qt::ImhFormattedNumbersOnly;
    }
    return Qt::ImhNone;
}

Qt::EnterKeyType enterKeyFor(ReturnKey key) {
    switch (key) {
        case ReturnKey::Return:
            return Qt::EnterKeyReturn;
        case ReturnKey::Done:
            return Qt::EnterKeyDone;
        case ReturnKey::Next:
            return Qt::EnterKeyNext;
        case ReturnKey::Search:
            return Qt::EnterKeySearch;
        case ReturnKey::Send:
            return Qt::EnterKeySend;
        case ReturnKey::Go:
            return Qt::EnterKeyGo;
    }
    return Qt::EnterKeyDefault;
}

// With these hints an input method composes nothing. Switched off, it would take away dead keys.
constexpr Qt::InputMethodHints secret =
    Qt::ImhHiddenText | Qt::ImhSensitiveData | Qt::ImhNoPredictiveText | Qt::ImhNoAutoUppercase;

// The dots of hidden text are as wide as a Chinese character.
constexpr double dotScale = 0.6;

/// Some input methods, Wubi's among them, hand over what they composed also after it was taken
/// over, and to whichever field has the focus by then.
class TakenOver {
public:
    void remember(const QString& text) { text_ = text; }

    bool comesAgain(const QEvent& event) {
        if (event.type() != QEvent::InputMethod) return false;
        const auto& input = static_cast<const QInputMethodEvent&>(event);
        if (!input.preeditString().isEmpty()) text_.clear(); // something new is composed
        if (text_.isEmpty() || input.commitString() != text_) return false;
        text_.clear();
        return true;
    }

private:
    QString text_;
};
TakenOver takenOver;

bool isFinger(const QMouseEvent& event) {
    return event.deviceType() == QInputDevice::DeviceType::TouchScreen;
}

/// A dead key and the letter that follows it.
QString accented(int deadKey, const QString& letter) {
    static const struct {
        int key;
        QChar mark;
        QChar alone;
    } accents[] = {
        {Qt::Key_Dead_Grave, u'\u0300', '`'},      {Qt::Key_Dead_Acute, u'\u0301', '\''},
        {Qt::Key_Dead_Circumflex, u'\u0302', '^'}, {Qt::Key_Dead_Tilde, u'\u0303', '~'},
        {Qt::Key_Dead_Diaeresis, u'\u0308', '"'},
    };
    const auto* accent =
        std::ranges::find(accents, deadKey, [](const auto& each) { return each.key; });
    if (accent == std::end(accents)) return letter;
    if (letter == " ") return accent->alone;
    const QString one = (letter + accent->mark).normalized(QString::NormalizationForm_C);
    return one.size() == letter.size() ? one : accent->alone + letter;
}

/// Shows what is typed as a label would.
class Letters : public QSyntaxHighlighter {
    using QSyntaxHighlighter::QSyntaxHighlighter;

    void highlightBlock(const QString& text) override {
        const auto& shown = *currentBlock().layout();
        const int composed = shown.preeditAreaText().isEmpty() ? -1 : shown.preeditAreaPosition();
        for (auto [start, length, format] : otherFonts(text)) {
            // Qt stretches it over what is composed at its end: those letters need other fonts.
            if (start + length == composed) format.setFontStyleStrategy(QFont::PreferDefault);
            setFormat(start, length, format);
        }
    }
};

/// The same for one line, which has no document.
void showLetters(QQuickTextInput& line) {
    auto& shown = *QQuickTextInputPrivate::get(&line);
    if (shown.composeMode()) return; // an input method has looks of its own
    const bool isHidden = line.echoMode() != QQuickTextInput::Normal;
    const auto formats = isHidden ? QList<QTextLayout::FormatRange>() : otherFonts(line.text());
    if (formats == shown.m_textLayout.formats()) return;
    shown.m_textLayout.setFormats(formats);
    shown.updateLayout();
}

template <class Item>
class EditorItem : public Item, public TextEditor {
    static constexpr bool severalLines = std::is_same_v<Item, QQuickTextEdit>;

public:
    explicit EditorItem(QQuickItem* parent) : Item(parent) {
        this->classBegin();
        this->setActiveFocusOnTab(true);
        this->setFocusOnPress(false); // a drag that begins here may want to scroll
        this->setSelectByMouse(false);
        this->setPersistentSelection(false);
        this->setSelectionColor(rgb(52, 149, 232, 0.3));
        this->setSelectedTextColor(Qt::black);
        this->setHAlign(Item::AlignLeft); // also what is written from right to left
        this->setClip(!severalLines);
        if constexpr (severalLines) {
            this->setTextFormat(QQuickTextEdit::PlainText);
            this->setWrapMode(QQuickTextEdit::Wrap);
            document_ = this->textDocument()->textDocument();
            new Letters(document_); // which owns it
        } else {
            this->setVAlign(QQuickTextInput::AlignVCenter);
            this->setPasswordCharacter("●");
            this->setPasswordMaskDelay(0);
            this->setAutoScroll(false);
            QObject::connect(this, &Item::displayTextChanged, this, [this] { showLetters(*this); });
        }
        this->componentComplete();
        const auto changed = [this] { changed_ = true; };
        QObject::connect(this, &Item::textChanged, this, changed);
        QObject::connect(this, &Item::preeditTextChanged, this, changed);
        QObject::connect(this, &Item::cursorRectangleChanged, this, [this] { call(onCursor); });
        // The owner shows a cursor of its own.
        QObject::connect(this, &Item::cursorVisibleChanged, this, [this](bool visible) {
            if (visible) this->setCursorVisible(false);
        });
        QObject::connect(this, &QQuickItem::activeFocusChanged, this, [this](bool focused) {
            this->setSelectByMouse(focused);
            if constexpr (!severalLines) {
                // At rest the start is seen. Without this call the text isn't painted again there.
                if (!focused) this->ensureVisible(0);
                this->setAutoScroll(focused);
            }
            deadKey_ = 0;
            call(onFocus, focused);
        });
    }

    /// What Qt still tells while it takes the item down concerns nobody.
    ~EditorItem() override { QObject::disconnect(this, nullptr, this, nullptr); }

    QQuickItem& item() override { return *this; }

    void setLook(const Look& look) override {
        QFont font = look.font;
        if (look.isHidden) {
            font.setPixelSize(qRound(font.pixelSize() * dotScale));
            font.setLetterSpacing(QFont::AbsoluteSpacing, 2);
        }
        this->setFont(font);
        if constexpr (!severalLines)
            this->setEchoMode(look.isHidden ? QQuickTextInput::Password : QQuickTextInput::Normal);
        this->setInputMethodHints(hintsFor(look.keyboard) |
                                  (look.isPassword ? secret : Qt::ImhNone));
        enterKey_ = enterKeyFor(look.returnKey);
    }

    QString text() const override { return Item::text(); }
    void setText(const QString& text) override { Item::setText(text); }
    bool isComposing() const override { return this->isInputMethodComposing(); }

    void takeComposed() override {
        if (!isComposing()) return;
        const QString text = this->preeditText();
        QInputMethodEvent event;
        event.setCommitString(text);
        QCoreApplication::sendEvent(this, &event);
        takenOver.remember(text);
    }

    Selection selection() const override {
        return {this->selectionStart(), this->selectionEnd(), this->cursorPosition()};
    }

    void select(const Selection& selection) override {
        if (selection.start == selection.end) return this->setCursorPosition(selection.cursor);
        const bool backwards = selection.cursor == selection.start;
        Item::select(backwards ? selection.end : selection.start, selection.cursor);
    }

    QRectF cursorRect() const override { return this->cursorRectangle(); }

    double contentWidth() const override { return Item::contentWidth(); }

    /// The item itself doesn't count what is still composed.
    double contentHeight() const override {
        return severalLines ? document_->size().height() : Item::contentHeight();
    }

    int lines() const override {
        if (!severalLines) return 1;
        int lines = 0;
        for (auto block = document_->begin(); block.isValid(); block = block.next())
            lines += block.layout()->lineCount();
        return lines;
    }

    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override {
        if (query == Qt::ImEnterKeyType) return int(enterKey_);
        return Item::inputMethodQuery(query);
    }

protected:
    /// Input methods ask and commit in the middle of another event: what they change is told at its
    /// end, as the item is in no state to get another text while it works on this one.
    bool event(QEvent* event) override {
        if (takenOver.comesAgain(*event)) return true;
        if (isWorking_) return Item::event(event);
        isWorking_ = true;
        before_ = selection();
        const bool isWhole = !severalLines && before_.end - before_.start == text().size();
        changed_ = false;
        const bool result = Item::event(event);
        if (changed_) dropUnseen(isWhole);
        isWorking_ = false;
        if (changed_) call(onText);
        return result;
    }

    void keyPressEvent(QKeyEvent* event) override {
        const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if (isReturn && onReturn && onReturn()) return event->accept();
        // Dead keys come here where an input method is off for a password: nobody else joins them.
        if (Qt::Key_Dead_Grave <= event->key() && event->key() <= Qt::Key_Dead_Longsolidusoverlay) {
            deadKey_ = event->key();
            return event->accept();
        }
        const QString letter = event->text();
        if (deadKey_ == 0 || letter.isEmpty() || !letter[0].isPrint())
            return Item::keyPressEvent(event);
        QKeyEvent joined(event->type(), event->key(), event->modifiers(),
                         accented(std::exchange(deadKey_, 0), letter));
        Item::keyPressEvent(&joined);
        event->setAccepted(joined.isAccepted());
    }

    /// Where a finger taps in an area, Qt takes along what is still composed elsewhere.
    void mouseReleaseEvent(QMouseEvent* event) override {
        if (isFinger(*event)) InputPanel::shared().settle();
        Item::mouseReleaseEvent(event);
    }

    /// Qt selects words only for a mouse.
    void mouseDoubleClickEvent(QMouseEvent* event) override {
        Item::mouseDoubleClickEvent(event);
        if (isFinger(*event)) this->selectWord();
    }

private:
    /// What the text would be if it had been typed. Numbers have no blanks, as there are none among
    /// the keys for them, and the digits that an input method makes as wide as Chinese are digits.
    QString typed(const QString& text) const {
        static const QRegularExpression blanks("\\p{Z}+");
        if constexpr (severalLines)
            return platform::withPlainBreaks(text).remove(platform::nothing);
        const bool isNumber =
            this->inputMethodHints() & (Qt::ImhDigitsOnly | Qt::ImhDialableCharactersOnly);
        const QString line = platform::onOneLine(text);
        return isNumber ? line.normalized(QString::NormalizationForm_KC).remove(blanks) : line;
    }

    /// Blanks around a whole text come with what was copied. Those around a password or what is
    /// searched for may belong to it.
    void dropUnseen(bool isWhole) {
        const QString text = Item::text();
        QString seen = typed(text);
        auto cursor = typed(text.left(this->cursorPosition())).size();
        const bool isAsTyped =
            this->inputMethodHints() & Qt::ImhHiddenText || enterKey_ == Qt::EnterKeySearch;
        if (isWhole && !isAsTyped && !platform::isBlank(seen)) {
            seen = seen.trimmed();
            cursor = seen.size();
        }
        if (seen == text) return;
        Item::setText(seen);
        this->setCursorPosition(int(cursor));
    }

    QTextDocument* document_ = nullptr; // of several lines
    Qt::EnterKeyType enterKey_ = Qt::EnterKeyDefault;
    int deadKey_ = 0; // that waits for its letter
    bool isWorking_ = false;
    bool changed_ = false;
};

} // namespace

std::unique_ptr<TextEditor> TextEditor::make(QQuickItem* parent, bool severalLines) {
    if (severalLines) return std::make_unique<EditorItem<QQuickTextEdit>>(parent);
    return std::make_unique<EditorItem<QQuickTextInput>>(parent);
}

} // namespace ui
