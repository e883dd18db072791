#pragma once

#include "platform/core/Clock.h"
#include "platform/core/Weak.h"
#include "platform/view/text/Label.h"
#include "platform/view/text/TextEditor.h"
#include "platform/view/text/TextInput.h"

namespace ui {

/// What is put in place of a part of a text.
struct Change {
    int start;
    int length;
    QString replacement;
};

/// The part of a text control that fields and areas share.
struct TextInput::Private {
    Private(TextInput& view, bool severalLines) : view(view), severalLines(severalLines) {}

    void makeEditor();
    void showLook();
    void showLabel();
    void showCursor();
    void edited();
    bool agrees(const Change& change) const;
    void replace(const Change& change);
    void accept(const QString& text);
    void begin();
    void end(bool handsOver = false);

    TextInput& view;
    bool severalLines;
    std::unique_ptr<TextEditor> editor; // from when it is first seen
    TextEditor::Look look;
    QString text{""};
    QString placeholder;
    QColor placeholderColor;
    Label* label = nullptr;
    View* cursor = nullptr;
    platform::Timer blink;
    platform::Weak<View> inputView;

    bool focused = false;
    bool wantsFocus = false;
};

} // namespace ui
