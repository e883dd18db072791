#pragma once

#include "local-service/world/QuestionBank.h"

namespace local {

// A paper is an object that serves as the row of a list and as the header of a sheet. In which list
// it stands tells "list": 1 daily practice, 2 past papers, 3 mock exams, 0 the papers of courses.

/// All papers of a subject, each list with the latest first.
QList<QJsonObject> papers(const Service& service, const QuestionBank& bank);

/// The sheet of a paper: always the same questions for the same paper.
QJsonObject sheetOf(const QJsonObject& paper, const QuestionBank& bank);
/// A sheet with these questions. A header with sections is the one of a timed sheet.
QJsonObject sheetWith(QJsonObject header, const QList<QJsonObject>& questions);
inline QJsonObject headerOf(const QJsonObject& sheet) { return sheet["sheet"].toObject(); }

} // namespace local
