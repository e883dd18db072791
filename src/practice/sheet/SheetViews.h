#pragma once

#include <functional>

#include "practice/PracticeLook.h"
#include "practice/sheet/Sheet.h"

// What the practice screen and the report both show.
namespace practice {

ui::View* addHeading(Form& form, const QString& text);
/// A round label with a number or an option's letter.
void showMark(ui::Label& label, AnswerCard::Mark mark);
/// `onCell` is told the place of a cell among all of them, from 0.
void addAnswerCard(Form& form, const AnswerCard& card, const std::function<void(int)>& onCell);
void addExamPoints(Form& form, const QList<LXExamPointData>& points,
                   const std::function<void(const QString& url)>& onLink);

} // namespace practice
