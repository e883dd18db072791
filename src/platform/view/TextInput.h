#pragma once

#include <functional>

#include "platform/core/Signal.h"
#include "platform/view/View.h"

namespace ui {

enum class Keyboard { Text, Number, Phone, Email, Url, Decimal };
enum class ReturnKey { Return, Done, Next, Search, Send, Go };

/// What text fields and text areas have in common.
class TextInput : public View {
public:
    ~TextInput() override;

    QString text() const; // never null
    void setText(const QString& text);
    void setPlaceholder(const QString& placeholder, const QColor& color = rgb(199, 199, 205));
    QString placeholder() const { return placeholder_; }
    void setFont(const QFont& font);
    void setTextColor(const QColor& color);
    void setKeyboard(Keyboard keyboard);
    void setReturnKey(ReturnKey key);
    void setEditable(bool editable);

    void focus();
    void unfocus();
    bool isFocused() const;

    /// A view of our own in place of the keyboard (emoji); null brings the keyboard back.
    void setInputView(View* view);

    // Asked before each change, typed, pasted or composed: positions are UTF-16 units.
    std::function<bool(int start, int length, const QString& replacement)> shouldChange;
    std::function<void()> onChange;
    std::function<void()> onBegin;
    std::function<void()> onEnd;
    std::function<bool()> onReturn; // true: the key does nothing else

    QString shownText() const override { return text().isEmpty() ? placeholder_ : text(); }
    void layoutSubviews() override;
    void touchEnded(const Touch& touch) override;

protected:
    struct Private;
    TextInput(const QRectF& frame, bool severalLines);
    std::unique_ptr<Private> private_;
    QString placeholder_;
};

class TextField : public TextInput {
public:
    explicit TextField(const QRectF& frame = {}, const QString& placeholder = {},
                       const QFont& font = systemFont(14));

    void setSecure(bool secure); // the text stays as it is
    bool isSecure() const;
    void setClearButton(bool shown); // while there is text
    void setLeftInset(double inset);
    void setAlignment(Alignment alignment);
};

class TextArea : public TextInput {
public:
    explicit TextArea(const QRectF& frame = {}, const QString& placeholder = {},
                      const QFont& font = systemFont(14));

    /// Grows with its text between two line counts; told the new height before it grows.
    void setGrows(int fewestLines, int mostLines);
    std::function<void(double height)> willChangeHeight;
};

/// A field with a magnifier. One that opens a screen instead of taking text says so.
class SearchField : public View {
public:
    explicit SearchField(const QRectF& frame = {}, const QString& placeholder = {});

    TextField* field() const { return field_; }
    std::function<void(const QString&)> onSearch;
    std::function<void()> onTapInstead; // when set, a tap runs this and no typing begins

    void layoutSubviews() override;
    View* hitTest(const QPointF& point) override;
    void touchEnded(const Touch& touch) override;

private:
    TextField* field_;
};

/// The keyboard's place on the screen. With a hardware keyboard its height is 0, and the entry bars
/// that follow it still come up.
class InputPanel {
public:
    static InputPanel& shared();

    platform::Signal<QRectF, double> willChangeFrame; // end frame in the window, seconds
    platform::Signal<double> willHide;                // seconds

    QRectF frame() const { return frame_; }
    void setHardwareKeyboard(bool present); // false: a panel of 216 points is assumed. For tests
    void dismiss();                         // whoever types stops

private:
    friend class TextInput;
    void shown(TextInput* input);
    void hidden(TextInput* input);

    QRectF frame_;
    bool hardware_ = true;
    TextInput* input_ = nullptr;
};

} // namespace ui
