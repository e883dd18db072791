#pragma once

#include <QString>

class Sheet;

/// A student's entry for a sheet in "ANSWER.plist".
class SavedSheet {
public:
    SavedSheet(const QString& uid, const QString& sheetID) : key_(uid + '-' + sheetID) {}

    /// Adds what she has left unfinished to the sheet, if anything. While the file can't be read,
    /// it waits for the next call, or for what is saved: that would take its place.
    bool restore(Sheet& sheet);
    bool save(Sheet& sheet);
    /// Keeps only the time of a submitted sheet, unless it was opened again and has newer picks.
    void saveSubmitted(const QString& answers, const QString& seconds) const;

private:
    QString key_;
    bool isRead_ = false;
    bool isUnfinished_ = false;
};
