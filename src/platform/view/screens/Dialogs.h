#pragma once

#include <QStringList>
#include <functional>

#include "platform/view/base/View.h"

namespace ui {

/// A question in the middle of the screen. Several wait for each other.
struct Alert {
    QString title;
    QString message;
    QStringList buttons; // by index, as they are reported
    int tag = 0;
    std::function<void(int button)> onButton = {};
};
/// A dialog is covered with its owner's screen, and goes with the owner, unanswered.
void show(const platform::Living* owner, const Alert& alert);

/// A choice from the bottom of the screen. Cancelling reports -1.
struct ActionSheet {
    QStringList choices;
    std::function<void(int choice)> onChoice = {};
};
void show(const platform::Living* owner, const ActionSheet& sheet);

/// A short message that goes away by itself; a new one takes its place. Nothing for a missing or
/// empty text.
void toast(const QString& text);
QString shownToast(); // null when there is none

/// Covers a view while something runs. Each show adds one, each hide takes the top-most away.
void showBusy(View* over, const QString& text = {});
void hideBusy(View* over);
bool isBusy(const View* over);

} // namespace ui
