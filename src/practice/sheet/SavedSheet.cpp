/*
 * Keeps unfinished answers and the time spent in one property list that all sheets share, one
 * entry per key. restore() merges the entry into a Sheet once, and save() calls it first so that
 * an entry not yet read isn't overwritten. An entry with "data" is unfinished; one with only
 * "time" has been submitted.
 */
#include "practice/sheet/SavedSheet.h"

#include "platform/core/Files.h"
#include "platform/core/Text.h"
#include "practice/sheet/Sheet.h"

namespace {

QString path() { return platform::documentsFolder() + "/ANSWER.plist"; }
QVariantMap entries() { return platform::readPropertyList(path()).value_or(QVariantMap()); }

bool write(const QString& key, const QVariantMap& entry) {
    auto all = platform::readToChange(path());
    // Without the old contents the write is given up, or the entries of other sheets would be
    // lost.
    if (!all) return false;
    all->insert(key, entry);
    return platform::writePropertyList(path(), *all, platform::Access::OwnerOnly);
}

} // namespace

bool SavedSheet::restore(Sheet& sheet) {
    const auto all = isRead_ ? std::nullopt : platform::readToChange(path());
    if (!all) return isUnfinished_;
    isRead_ = true;
    const auto entry = all->value(key_).toMap();
    isUnfinished_ = entry.contains("data");
    // With only a time of 1200 on file, a timed sheet restarts at 0 and an untimed one goes on
    // from 1200.
    const bool isSecondGo = !isUnfinished_ && sheet.isTimed(); // which has the whole time
    sheet.restore(entry["data"].toString(),
                  isSecondGo ? 0 : platform::intValue(entry["time"].toString()));
    return isUnfinished_;
}

bool SavedSheet::save(Sheet& sheet) {
    restore(sheet);
    return isRead_ && write(key_, {{"time", QString::number(sheet.secondsSpent())},
                                   {"data", sheet.submissionText()}});
}

void SavedSheet::saveSubmitted(const QString& answers, const QString& seconds) const {
    const auto saved = entries().value(key_).toMap().value("data");
    if (!saved.isValid() || saved == answers) write(key_, {{"time", seconds}});
}
