#pragma once

#include <functional>

#include "platform/view/base/View.h"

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
    QString placeholder() const;
    void setKeyboard(Keyboard keyboard);
    void setReturnKey(ReturnKey key);

    void focus(); // as soon as it is in the window, and until it is hidden or its screen goes
    void unfocus();
    bool isFocused() const;
    void takeComposed(); // what an input method still shows becomes part of the text

    void insert(const QString& text); // as if typed: in place of the selection

    /// A view in place of the keyboard (emoji), shown at the bottom of the window while this is
    /// focused. It stays the caller's. Null brings the keyboard back.
    void setInputView(View* view);
    View* inputView() const;

    // Asked before each change, typed, pasted or composed: positions are UTF-16 units.
    std::function<bool(int start, int length, const QString& replacement)> shouldChange;
    std::function<void()> onChange; // not for what code sets
    std::function<void()> onBegin;
    std::function<void()> onEnd;
    std::function<bool()> onReturn; // true: the key does nothing else

    QString shownText() const override;
    bool takesTaps() const override { return true; }
    bool takesDrags() const override; // a mouse selects
    void layoutSubviews() override;
    void didMoveToWindow() override;
    void touchBegan(const Touch&) override {}
    void touchMoved(const Touch&) override {}
    void touchEnded(const Touch& touch) override;

protected:
    struct Private;
    TextInput(const QRectF& frame, const QFont& font, bool severalLines);
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    virtual QMarginsF textMargins() const = 0;
    virtual void textChanged() {} // by whomever, also while it is composed
    virtual void cursorMoved() {}
    std::unique_ptr<Private> private_;
};

class TextField : public TextInput {
public:
    explicit TextField(const QRectF& frame = {}, const QString& placeholder = {});

    void setSecure(bool secure); // the text stays as it is
    bool isSecure() const;
    void setClearButton(bool shown); // while there is text
    void setLeftInset(double inset);

    void layoutSubviews() override;

protected:
    QMarginsF textMargins() const override;
    void textChanged() override;

private:
    View* clear_ = nullptr;
    double leftInset_ = 0;
};

/// Several lines. What doesn't fit is scrolled to while typing, with the wheel and by a drag that
/// doesn't select.
class TextArea : public TextInput {
public:
    explicit TextArea(const QRectF& frame = {}, const QString& placeholder = {},
                      const QFont& font = systemFont(14));

    /// Grows with its text between two line counts.
    void setGrows(int fewestLines, int mostLines, double greatestHeight = 1e6);
    std::function<void(double height)> willChangeHeight; // the new one, before it grows
    double contentHeight() const;                        // of the whole text with its margins

    void layoutSubviews() override;
    bool wheelTurned(const Wheel& wheel) override;

protected:
    /// Looks like 8 above and below: the editor's lines bring room of their own.
    QMarginsF textMargins() const override { return {5, 5, 5, 7}; }
    void textChanged() override;
    void cursorMoved() override; // and stays in view

private:
    bool scrollsBy(double way) const; // false: it is at that end
    double cut(double scrolled) const;
    void scrollTo(double scrolled);

    int fewestLines_ = 0;
    int mostLines_ = 0;
    double greatestHeight_ = 0;
    double scrolled_ = 0;
};

/// A field with a magnifier. One that opens a screen instead of taking text says so.
class SearchField : public View {
public:
    explicit SearchField(const QRectF& frame = {}, const QString& placeholder = {});

    TextField* field() const { return field_; }
    std::function<void(const QString&)> onSearch; // the keyboard's search key
    std::function<void()> onTapInstead;           // when set, a tap runs this and no typing begins

    void layoutSubviews() override;
    View* hitTest(const QPointF& point) override;
    bool takesTaps() const override { return true; }
    void touchBegan(const Touch&) override {}
    void touchMoved(const Touch&) override {}
    void touchEnded(const Touch& touch) override;

private:
    TextField* field_;
    View* magnifier_;
};

} // namespace ui
