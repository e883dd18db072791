#include "account/target/Choice.h"

#include <algorithm>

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

void showYearPicker(ui::View* over, platform::Weak<LXPickerViewDelegate> delegate) {
    over->add<LXPickerView>(LXPickerView::List, std::move(delegate))
        ->setDataArray({{"2015"}, {"2016"}, {"2017"}, {"2018"}, {"2019"}});
}
