/*
 * Reads answers and pages from a content folder that is fixed when the program is built. An
 * answer's time marks are replaced in its text first; then it is parsed, and series are turned
 * into rows. Times count from the start that the caller gives. A file that can't be read yields
 * empty bytes or a null document.
 */
#include "local-service/world/Content.h"

#include <QDir>
#include <QFile>
#include <QRegularExpression>

namespace local {
namespace {

QByteArray readFile(const QString& folder, const QString& name) {
    // The slash in front lets cleanPath resolve the dots, so "a/../b" becomes "/b". A path that
    // still begins with "/.." yields nothing.
    const auto path = QDir::cleanPath("/" + name);
    if (path.startsWith("/..")) return {};
    QFile file(QStringLiteral(CONTENT_FOLDER "/") + folder + path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

/// Puts Unix times in the place of texts like "{-3h}" or "{+1d 19:00}", and a year in that of
/// "{+1y}".
QByteArray withTimes(const QByteArray& json, const QDateTime& start) {
    // The quotes belong to the match, so a time ends up as a bare JSON number. A year gets its
    // quotes back and stays a text.
    static const QRegularExpression pattern(R"("\{([+-]\d+)([dhmy])(?: (\d\d:\d\d))?\}")");
    QString text = QString::fromUtf8(json);
    // The text changes length with each replacement, so the search goes on from where the last
    // match began.
    for (auto match = pattern.match(text); match.hasMatch();
         match = pattern.match(text, match.capturedStart())) {
        const auto unit = match.captured(2);
        if (unit == "y") {
            const auto year = start.date().year() + match.captured(1).toInt();
            text.replace(match.capturedStart(), match.capturedLength(),
                         QString("\"%1\"").arg(year));
            continue;
        }
        const int seconds = unit == "d" ? 86400 : unit == "h" ? 3600 : 60;
        auto time = start.addSecs(match.captured(1).toLongLong() * seconds);
        // "{+1d 19:00}" goes one day ahead first and then sets the clock to 19:00.
        if (match.hasCaptured(3)) time.setTime(QTime::fromString(match.captured(3), "hh:mm"));
        text.replace(match.capturedStart(), match.capturedLength(),
                     QString::number(time.toSecsSinceEpoch()));
    }
    return text.toUtf8();
}

/// Adds fields to a row; a text is put behind the one that is there.
void addTo(QJsonObject& row, const QJsonObject& fields) {
    for (const auto& name : fields.keys()) {
        const auto value = fields[name];
        row[name] = value.isString() ? row[name].toString() + value.toString() : value;
    }
}

/// One of the rows that a series stands for.
QJsonObject rowOf(QJsonObject series, int index) {
    // take() removes the three control fields, so they don't turn up in the row. With "repeat" [5,
    // 8], index 2 gives the number 7.
    const auto number = QString::number(series.take("repeat")[0].toInt() + index);
    const auto steps = series.take("steps").toObject();
    const auto turns = series.take("turns").toArray();
    QJsonObject row;
    for (const auto& name : series.keys()) {
        const auto value = series.value(name);
        row[name] = value.isString() ? value.toString().replace("{n}", number) : value;
        // A value of 100 with a step of -10 is 70 at index 3.
        if (steps.contains(name)) row[name] = value.toInteger() + index * steps[name].toInteger();
    }
    for (const auto& turn : turns) {
        const auto choices = turn.toArray();
        // The choices go round: of three, index 4 gets the second. This comes after the plain
        // fields so that a choice's text can go behind theirs.
        if (!choices.isEmpty()) addTo(row, choices[index % choices.size()].toObject());
    }
    return row;
}

/// With the rows of every series in its place.
QJsonValue expanded(const QJsonValue& value) {
    if (value.isObject()) {
        auto object = value.toObject();
        // The loop variable is a reference object even without &, so the assignment changes the
        // object itself.
        for (auto member : object) member = expanded(member);
        return object;
    }
    if (!value.isArray()) return value;
    QJsonArray rows;
    for (const QJsonValue element : value.toArray()) {
        const auto range = element["repeat"];
        if (!range.isArray()) {
            rows.append(expanded(element));
            continue;
        }
        // Both ends count: [1, 3] makes three rows, and [3, 1] none. The rows aren't searched for
        // further series.
        for (int index = 0; index <= range[1].toInt() - range[0].toInt(); ++index)
            rows.append(rowOf(element.toObject(), index));
    }
    return rows;
}

} // namespace

QJsonDocument readAnswerFile(const QString& name, const QDateTime& start) {
    const auto bytes = withTimes(readFile("answers", name + ".json"), start);
    auto file = QJsonDocument::fromJson(bytes);
    // Empty bytes get no warning, as they also stand for a file that isn't there.
    if (file.isNull() && !bytes.isEmpty()) qWarning("answers/%s.json is no JSON", qPrintable(name));
    // Spares answers without a series the walk through all their values.
    if (!bytes.contains("\"repeat\"")) return file;
    return file.isArray() ? QJsonDocument(expanded(file.array()).toArray())
                          : QJsonDocument(expanded(file.object()).toObject());
}

QByteArray readPageFile(const QString& name) { return readFile("pages", name); }

QList<QJsonObject> objects(const QJsonValue& list) {
    QList<QJsonObject> objects;
    // An element that isn't an object becomes an empty one, so positions stay the same.
    for (const auto& element : list.toArray()) objects.append(element.toObject());
    return objects;
}

// The first match wins, and an empty object means none. An id that isn't a text counts as empty.
QJsonObject find(const QJsonArray& list, const QString& id) {
    for (const auto& entry : list) {
        if (entry.toObject()["id"].toString() == id) return entry.toObject();
    }
    return {};
}

} // namespace local
