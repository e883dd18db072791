#include "practice/sheet/SavedSheet.h"

#include "api/client/UserDataCenter.h"
#include "platform/core/Files.h"
#include "platform/core/Text.h"
#include "practice/sheet/Sheet.h"

namespace {

QString path() { return platform::documentsFolder() + "/ANSWER.plist"; }
QVariantMap entries() { return platform::readPropertyList(path()).value_or(QVariantMap()); }

bool write(const QString& key, const Sheet& sheet, QVariantMap entry) {
    entry["time"] = QString::number(sheet.secondsSpent());
    auto all = entries();
    all[key] = entry;
    return platform::writePropertyList(path(), all, platform::Access::OwnerOnly);
}

} // namespace

SavedSheet::SavedSheet(const QString& sheetID)
    : key_(UserDataCenter::defaultCenter().uid + '-' + sheetID) {}

bool SavedSheet::restore(Sheet& sheet) const {
    const auto entry = entries().value(key_).toMap();
    sheet.restore(entry["data"].toString(), platform::intValue(entry["time"].toString()));
    const bool isUnfinished = entry.contains("data");
    // Or a sheet that once ran out would be submitted again at once, without any pick.
    if (!isUnfinished && sheet.hasRunOut()) sheet.restore({}, 0);
    return isUnfinished;
}

bool SavedSheet::save(const Sheet& sheet) const {
    return write(key_, sheet, {{"data", sheet.submissionText()}});
}

void SavedSheet::saveSubmitted(const Sheet& sheet) const {
    const auto saved = entries().value(key_).toMap().value("data");
    if (!saved.isValid() || saved == sheet.submissionText()) write(key_, sheet, {});
}
