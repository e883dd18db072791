#pragma once

#include <QString>

class Sheet;

/// A sheet's entry in "ANSWER.plist", for the user who is signed in when it is opened.
class SavedSheet {
public:
    explicit SavedSheet(const QString& sheetID);

    bool restore(Sheet& sheet) const; // false: it wasn't left unfinished
    bool save(const Sheet& sheet) const;
    void saveSubmitted(const Sheet& sheet) const; // only its time stays

private:
    QString key_;
};
