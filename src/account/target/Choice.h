#pragma once

#include <QStringList>
#include <functional>

#include "ui/LXPickerView.h"

/// A school or a major, as the pickers hand it back.
struct Choice {
    QString id;
    QString name;
};
using OnChoice = std::function<void(const Choice&)>;

inline constexpr int mostTargetSchools = 3;

/// The choices in two comma-separated lists of the user's record, as far as both reach.
QList<Choice> choicesOf(const QString& ids, const QString& names);
QStringList listOf(const QList<Choice>& choices, QString Choice::*field);

/// Offers this year and the next four. Opens at the student's year, or else at the next one.
void showYearPicker(ui::View* over, platform::Weak<LXPickerViewDelegate> delegate,
                    const QString& year);
