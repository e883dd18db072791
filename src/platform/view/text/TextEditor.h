#pragma once

#include <QFont>
#include <QString>
#include <functional>
#include <memory>

#include "platform/view/base/Look.h"

class QQuickItem;

namespace ui {

enum class Keyboard;
enum class ReturnKey;

/// What really takes the typing, for one line or for several: Qt Quick's own text items, made
/// without a QML engine. It knows nothing of delegates: it tells what has happened.
class TextEditor {
public:
    struct Look {
        QFont font;
        Keyboard keyboard{};
        ReturnKey returnKey{};
        bool isPassword = false; // no input method sees or keeps it
        bool isHidden = false;
    };
    struct Selection {
        int start = 0;
        int end = 0;
        int cursor = 0;
    };

    static std::unique_ptr<TextEditor> make(QQuickItem* parent, bool severalLines);
    virtual ~TextEditor() = default;

    std::function<void()> onText; // text, or what an input method composes
    std::function<void(bool focused)> onFocus;
    std::function<bool()> onReturn; // true: nothing else happens
    std::function<void()> onCursor;

    virtual QQuickItem& item() = 0;
    virtual void setLook(const Look& look) = 0;
    virtual QString text() const = 0;
    virtual void setText(const QString& text) = 0;
    virtual bool isComposing() const = 0;
    virtual void takeComposed() = 0;
    virtual Selection selection() const = 0;
    virtual void select(const Selection& selection) = 0;
    virtual QRectF cursorRect() const = 0;
    virtual double contentWidth() const = 0;
    virtual double contentHeight() const = 0;
    virtual int lines() const = 0;

    /// As it was before the key, paste or composition that is being handled.
    const Selection& selectionBefore() const { return before_; }

protected:
    Selection before_;
};

} // namespace ui
