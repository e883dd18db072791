#pragma once

#include <QPointer>

#include "app/Draft.h"
#include "platform/core/Weak.h"
#include "platform/view/controls/Button.h"
#include "platform/view/text/Label.h"

class LXStudyAskInputViewDelegate {
public:
    virtual void addCommentWith(const QString& text, bool isNewComment) = 0;
    virtual void cameraMethodWith(ui::Button& /*button*/) {}

protected:
    ~LXStudyAskInputViewDelegate() = default;
};

/// The strip that invites the student to write.
class LXStudyAskButtonCell : public ui::View {
public:
    enum Style { WithCamera, TextOnly };
    static constexpr double stripHeight = 44;

    explicit LXStudyAskButtonCell(Style style);

    ui::Button* const cameraButton;
    ui::Button* const askButton;
    void setSending(bool isSending); // says so in place of the invitation

private:
    QString invitation_;
    ui::Label* prompt_;
};

/// The bar at the bottom of a thread, and the entry that it opens above the keyboard.
class LXStudyAskInputView : public ui::View {
public:
    using Style = LXStudyAskButtonCell::Style;

    /// The entry lives in `superView`, the view of the whole screen.
    LXStudyAskInputView(Style style, ui::View* superView, const QString& page); // of the draft
    void addGrowingTextView(); // over all that the screen has by now

    Draft draft;
    platform::Weak<LXStudyAskInputViewDelegate> myDelegate;

    void showTextView();                                 // for a new comment
    void showTextViewWith(const QString& name);          // for a reply
    void updateCameraViewWith(const ui::Image& picture); // null: the camera again

private:
    void open(bool isNewComment, const QString& placeholder);
    void placeEntry(double textHeight);
    void send();

    LXStudyAskButtonCell* strip_;
    // The screen's view owns these three.
    ui::Control* inputGrayBgView_;
    ui::View* entryBar_;
    QPointer<ui::TextArea> textView_;
    bool isNewComment_ = true;
};
