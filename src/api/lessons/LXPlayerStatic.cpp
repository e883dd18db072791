/*
 * Turns one play record into a filled-in report and leaves it in the student's outbox under
 * `about`; nothing is sent from here.
 */
#include "api/lessons/LXPlayerStatic.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "api/client/Outbox.h"
#include "api/lessons/LXPlayStateCommand.h"

void LXPlayerStatic::add(const QString& student, const QString& subject, const LXPlayRecord& record,
                         const QString& about, const platform::Life& player) {
    const QJsonArray records{QJsonObject::fromVariantMap(toDictionary(record))};
    LXPlayStateCommand report;
    // A record of subject 7 reads [{"7":[{...}]}].
    report.input.data =
        QJsonDocument(QJsonArray{QJsonObject{{subject, records}}}).toJson(QJsonDocument::Compact);
    Outbox::of(student).keep(about, report, player);
}
