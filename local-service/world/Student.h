#pragma once

#include "local-service/world/Papers.h"

namespace local {

/// How a sub-question was answered, in the numbers of reports.
enum Outcome { Wrong, Right, Open };

/// What a student did with a sheet.
struct Work {
    QJsonObject sheet;
    QStringList picks; // options
    qint64 time = 0;
    bool isFinished = false;

    int count(Outcome wanted) const;
    int answerable() const; // questions with options
};

class Student {
public:
    /// With the work that answers/practice/history.json tells of.
    Student(const Service& service, const QString& uid);

    QList<Work> works(const QString& subject) const; // the latest first
    const Work* work(const QString& sheet) const;    // null when there is none
    QStringList done() const;                        // sub-questions
    /// Replaces what was done with the sheet before. Wrong answers are collected.
    void keep(const Work& work);

    QStringList wrong;                // sub-questions
    QStringList favourites;           // likewise
    QHash<QString, QJsonObject> made; // sheets that are no papers, by id

private:
    QList<Work> works_; // the latest last
};

Outcome outcome(const QJsonObject& part, const QStringList& picks);
/// Right answers among the questions that have options.
int percentRight(const QList<Work>& works);

} // namespace local
