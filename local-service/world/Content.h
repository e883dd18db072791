#pragma once

#include <QDateTime>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QStringList>

namespace local {

// The files of the sample world, as answers/README.md describes them. Names may come from clients.

/// A file below answers/, with its times counted from `start`; empty when there is none.
QJsonDocument readAnswerFile(const QString& name, const QDateTime& start);
/// A file below pages/; empty when there is none.
QByteArray readPageFile(const QString& name);

/// The elements of a list.
QList<QJsonObject> objects(const QJsonValue& list);
inline QStringList texts(const QJsonValue& list) { return list.toVariant().toStringList(); }
/// The entry of a list with this id; empty when there is none.
QJsonObject find(const QJsonArray& list, const QString& id);
/// "1,2,3"
inline QStringList splitIds(const QString& text) { return text.split(',', Qt::SkipEmptyParts); }
/// The id of what stands below something else: two digits more.
inline QString numbered(const QString& parent, qsizetype number) {
    return parent + QString::number(number).rightJustified(2, '0');
}

} // namespace local
