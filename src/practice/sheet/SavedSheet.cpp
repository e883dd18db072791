#include "practice/sheet/SavedSheet.h"

#include "platform/core/Files.h"
#include "platform/core/Text.h"
#include "practice/sheet/Sheet.h"

namespace {

QString path() { return platform::documentsFolder() + "/ANSWER.plist"; }
QVariantMap entries() { return platform::readPropertyList(path()).value_or(QVariantMap()); }

bool write(const QString& key, const QVariantMap& entry) {
    auto all = platform::readToChange(path());
    if (!all) return false;
    all->insert(key, entry);
    return platform::writePropertyList(path(), *all, platform::Access::OwnerOnly);
}

} // namespace

bool SavedSheet::restore(Sheet& sheet) const {
    const auto entry = entries().value(key_).toMap();
    sheet.restore(entry["data"].toString(), platform::intValue(entry["time"].toString()));
    const bool isUnfinished = entry.contains("data");
    if (!isUnfinished && sheet.isTimed()) sheet.restore({}, 0); // a second go has the whole time
    return isUnfinished;
}

bool SavedSheet::save(const Sheet& sheet) const {
    return write(
        key_, {{"time", QString::number(sheet.secondsSpent())}, {"data", sheet.submissionText()}});
}

void SavedSheet::saveSubmitted(const QString& answers, const QString& seconds) const {
    const auto saved = entries().value(key_).toMap().value("data");
    if (!saved.isValid() || saved == answers) write(key_, {{"time", seconds}});
}
