/*
 * Turns the comma-separated lists of a user's record into choices and back into single columns,
 * and fills the year picker.
 */
#include "account/target/Choice.h"

#include <algorithm>
#include <set>

#include "platform/core/Clock.h"
#include "platform/core/Text.h"

QList<Choice> choicesOf(const QString& ids, const QString& names) {
    if (platform::isBlank(ids) || platform::isBlank(names)) return {};
    const auto allIds = ids.split(',');
    const auto allNames = names.split(',');
    QList<Choice> choices;
    // Stops at the shorter list: ids "12,15" with names "A" give one choice.
    for (int i = 0; i < std::min(allIds.size(), allNames.size()); ++i)
        choices.append({allIds[i], allNames[i]});
    return choices;
}

QStringList listOf(const QList<Choice>& choices, QString Choice::*field) {
    QStringList list;
    for (const auto& choice : choices) list << choice.*field;
    return list;
}

void showYearPicker(ui::View* over, platform::Weak<LXPickerViewDelegate> delegate,
                    const QString& year) {
    const int present = platform::Clock::date().date().year();
    const int own = platform::intValue(year);
    const int first = own > 0 ? own : present + 1;
    // The set sorts the years and drops duplicates. In 2024 an own year of 2021 gives 2021 and
    // 2024 to 2028; without one the picker opens at 2025, already among them.
    std::set<int> years{first};
    for (int each = present; each <= present + 4; ++each) years.insert(each);

    QList<LXPickerRow> rows;
    for (const int each : years) rows.append({QString::number(each), QString::number(each)});
    over->add<LXPickerView>(LXPickerView::List, std::move(delegate))
        ->setDataArray(rows, {QString::number(first)});
}
