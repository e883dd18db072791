#pragma once

#include <QString>

class Sheet;

/// A sheet's entry in "ANSWER.plist", for the user who is signed in when it is opened.
class SavedSheet {
public:
    explicit SavedSheet(const QString& sheetID);

    bool restore(Sheet& sheet) const; // false: it wasn't left unfinished
    bool save(const Sheet& sheet) const;
    /// Only its time stays, unless the sheet was opened again and has newer picks.
    void saveSubmitted(const Sheet& sheet) const;

private:
    QString key_;
};
