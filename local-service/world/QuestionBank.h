#pragma once

#include "local-service/site/Pages.h"

namespace local {

/// The questions of a subject, made of answers/practice/SUBJECT.json. The ids of books begin with
/// that of the subject; chapter, section, question, sub-question and option add two digits each.
class QuestionBank {
public:
    QuestionBank(const Service& service, const QString& subject);

    const QString& id() const { return id_; }
    const QJsonObject& subject() const { return subject_; }            // the head of the file
    const QJsonArray& types() const { return types_; }                 // of questions
    const QList<QJsonObject>& questions() const { return questions_; } // as sheets hold them
    /// The questions with nothing but these sub-questions.
    QList<QJsonObject> questions(const QStringList& parts) const;
    /// The ids of all sub-questions in a book, chapter or section, or in all of them.
    QStringList parts(const QString& place) const;
    /// The books, chapters and sections of these sub-questions.
    QJsonArray tree(const QStringList& parts, const QStringList& done) const;
    QString nameOf(const QString& place) const { return names_.value(place); }
    QString placeNamed(const QString& name) const { return names_.key(name); }
    /// What is to be known of a section: its "name" and "text".
    QJsonObject point(const QString& section) const { return sections_.value(section); }

private:
    QString root() const; // what all ids begin with
    void addPlace(QJsonObject& object, const QString& section) const;
    QJsonArray addNodes(const QJsonArray& nodes, const QString& parent);
    void addQuestion(const QJsonObject& question, const QString& section);
    QJsonObject part(const QJsonObject& part, const QString& id, const QJsonObject& type) const;

    QString id_;
    QJsonObject subject_;
    QJsonArray types_;
    QJsonArray books_;
    QHash<QString, QString> names_; // of books, chapters and sections
    QHash<QString, QJsonObject> sections_;
    QList<QJsonObject> questions_;
};

/// The sub-questions of a question.
inline QList<QJsonObject> partsOf(const QJsonObject& question) {
    return objects(question["answerdata"]);
}
/// The ids of the options that are right.
QStringList rightOptions(const QJsonObject& part);

} // namespace local
