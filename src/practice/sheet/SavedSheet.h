#pragma once

#include <QString>

class Sheet;

/// A student's entry for a sheet in "ANSWER.plist".
class SavedSheet {
public:
    SavedSheet(const QString& uid, const QString& sheetID) : key_(uid + '-' + sheetID) {}

    bool restore(Sheet& sheet) const; // false: it wasn't left unfinished
    bool save(const Sheet& sheet) const;
    /// Keeps only the time of a submitted sheet, unless it was opened again and has newer picks.
    void saveSubmitted(const QString& answers, const QString& seconds) const;

private:
    QString key_;
};
