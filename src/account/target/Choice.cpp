#include "account/target/Choice.h"

#include <algorithm>

#include "platform/core/Clock.h"
#include "platform/core/Text.h"

QList<Choice> choicesOf(const QString& ids, const QString& names) {
    if (platform::isBlank(ids) || platform::isBlank(names)) return {};
    const auto allIds = ids.split(',');
    const auto allNames = names.split(',');
    QList<Choice> choices;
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
    QStringList years;
    const int present = platform::Clock::date().date().year();
    for (int each = present - 3; each <= present + 1; ++each) years << QString::number(each);
    if (!platform::isBlank(year) && !years.contains(year)) years << year;
    years.sort();

    QList<LXPickerRow> rows;
    for (const auto& each : years) rows.append({each, each});
    over->add<LXPickerView>(LXPickerView::List, std::move(delegate))->setDataArray(rows, {year});
}
